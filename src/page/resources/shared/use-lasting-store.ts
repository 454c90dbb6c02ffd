import { useLayoutEffect, useState } from 'react';
import { Store } from '../../shared/store.js';
import type { Acting } from '../../shared/use-act.js';

/** By the id of what their views are about. */
export type LastingStores<State extends Acting> = Map<string, Store<State>>;

/**
 * What is being done in a view, and what came of it, for views that their own success replaces: the next one of the same
 * thing goes on with the store of the last one.
 */
export function useLastingStore<State extends Acting>(
  stores: LastingStores<State>,
  id: string,
  begin: () => State,
): Store<State> {
  const [store] = useState(() => stores.get(id) ?? new Store(begin()));
  useLayoutEffect(() => {
    stores.set(id, store);
    return () => {
      if (!store.state.busy) stores.delete(id); // what is not over yet waits for the next view
    };
  }, [stores, id, store]);
  return store;
}
