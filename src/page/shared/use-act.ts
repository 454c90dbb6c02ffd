import { useState } from 'react';
import { Store, useStore } from './store.js';

/** How the actions of one place go. */
export interface Acting<Name extends string = string> {
  /** The action under way. */
  busy: Name | undefined;
  /** Why the last action failed. */
  error: string;
  /** What the last action came to. */
  notice?: string | undefined;
}

type Work = (() => Promise<void>) | (() => Promise<string | undefined>);

/**
 * Runs one action, unless another one of the store is under way. What it returns becomes the notice, what it throws the
 * error; `lost` stands for an error that says nothing.
 */
export async function act<Name extends string>(store: Store<Acting<Name>>, busy: Name, work: Work, lost = '') {
  if (store.state.busy) return;
  store.set({ busy, error: '', notice: undefined });
  try {
    const notice = await work();
    store.set({ busy: undefined, notice: notice ?? undefined });
  } catch (failure) {
    store.set({ busy: undefined, error: (failure as Error).message || lost });
  }
}

export interface Acts<Name extends string> extends Acting<Name> {
  act: (name: Name, work: Work, lost?: string) => Promise<void>;
  /** The user has seen how the last action went, or has changed what it was about. */
  clear: () => void;
}

/**
 * The actions of one view, one at a time:
 *
 *     const { busy, error, act } = useAct<'saving' | 'testing'>();
 *     const save = () => act('saving', () => ask(api, 'settings.update', input).then(onSaved));
 */
export function useAct<Name extends string = string>(): Acts<Name> {
  const [doing] = useState(() => {
    const store = new Store<Acting<Name>>({ busy: undefined, error: '' });
    return {
      store,
      act: (name: Name, work: Work, lost?: string) => act(store, name, work, lost),
      clear: () => store.set({ error: '', notice: undefined }),
    };
  });
  return { ...useStore(doing.store, (state) => state), act: doing.act, clear: doing.clear };
}
