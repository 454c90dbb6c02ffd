import { useEffect, useRef } from 'react';

/** Reads again whenever the key changes. The first read is under way by then. */
export function useRefreshOn(key: unknown, refresh: () => unknown): void {
  const last = useRef(key);
  useEffect(() => {
    if (Object.is(last.current, key)) return;
    last.current = key;
    refresh();
  }, [key, refresh]);
}
