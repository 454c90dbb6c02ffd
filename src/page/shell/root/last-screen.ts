import { hasKeptEdits } from '../../shared/settings/kept-edits.js';
import type { Store } from '../../shared/store.js';
import { targetOf, workspaceOf } from '../../shared/workspace.js';
import type { RootState } from './state.js';

/** With what is known of the agent: the next page can show its conversation before it has read the agents. */
const textOf = (state: Readonly<RootState>): string => {
  const { tab, selected } = state;
  return JSON.stringify({ tab, selected: selected && targetOf(state, selected) });
};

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

/**
 * A configuration that was left in the middle of something is open again. An agent that is gone since then leaves the
 * screen when the agents are read.
 */
export function lastScreen(settings: RootState['settings']): Partial<RootState> {
  try {
    const { selected, ...screen } = JSON.parse(localStorage.getItem(keyOf(settings)) ?? '{}');
    const isConfiguring = hasKeptEdits('configuration') && { tab: 'configuration' };
    return { ...screen, selected: selected?.id, remembered: selected, ...isConfiguring };
  } catch {
    return {}; // closed, or nothing that this page has written
  }
}
