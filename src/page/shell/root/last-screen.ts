import type { Store } from '../../shared/store.js';
import { type RootState, workspaceOf } from './state.js';

type Screen = Pick<RootState, 'tab' | 'selected'>;

const textOf = ({ tab, selected }: Screen): string => JSON.stringify({ tab, selected });

const keyOf = (settings: RootState['settings']): string => `last-screen:${workspaceOf(settings) ?? ''}`;

/**
 * The page ends when its window is closed, which to the user only hides it: the next page opens where this one was.
 * Gives what ends the keeping.
 */
export function keepScreen(store: Store<RootState>): () => void {
  let kept = textOf(store.state);
  return store.subscribe(() => {
    const { settings, tab } = store.state;
    const screen = textOf(store.state);
    if (!settings || tab === 'configuration' || screen === kept) return; // the configuration lies above the screen
    kept = screen;
    try {
      localStorage.setItem(keyOf(settings), screen);
    } catch {
      // a closed or full storage: the next page opens at its beginning
    }
  });
}

/** An agent that is gone since then leaves the screen when the agents are read. */
export function lastScreen(settings: RootState['settings']): Partial<Screen> {
  try {
    return JSON.parse(localStorage.getItem(keyOf(settings)) ?? '{}');
  } catch {
    return {}; // closed, or nothing that this page has written
  }
}
