import { useSyncExternalStore } from 'react';
import { flushSync } from 'react-dom';

let isPrinting = false;

/** Whether the page is being drawn for paper, on which nothing can be scrolled or turned over. */
export const usePrinting = (): boolean => useSyncExternalStore(follow, () => isPrinting);

function follow(onChange: () => void): () => void {
  const ended = new AbortController();
  for (const event of ['beforeprint', 'afterprint']) {
    const change = () => {
      isPrinting = event === 'beforeprint';
      flushSync(onChange); // the browser waits for nothing else
    };
    window.addEventListener(event, change, { signal: ended.signal });
  }
  return () => ended.abort();
}
