import { useSyncExternalStore } from 'react';

const lists = new Map<string, MediaQueryList>();

function listOf(query: string): MediaQueryList {
  const list = lists.get(query) ?? matchMedia(query);
  lists.set(query, list);
  return list;
}

/** Whether the window is so now, such as `(width < 720px)`. For what styles alone cannot change. */
export const useMedia = (query: string): boolean =>
  useSyncExternalStore(
    (listener) => {
      listOf(query).addEventListener('change', listener);
      return () => listOf(query).removeEventListener('change', listener);
    },
    () => listOf(query).matches,
  );
