import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';

/** Whether the page is being drawn for paper, on which nothing can be scrolled or turned over. */
export function usePrinting(): boolean {
  const [isPrinting, setPrinting] = useState(false);
  useEffect(() => {
    const ended = new AbortController();
    for (const event of ['beforeprint', 'afterprint']) {
      window.addEventListener(event, () => flushSync(() => setPrinting(event === 'beforeprint')), {
        signal: ended.signal,
      });
    }
    return () => ended.abort();
  }, []);
  return isPrinting;
}
