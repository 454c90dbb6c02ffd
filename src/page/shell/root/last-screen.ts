import type { ChatTarget } from '../../shared/chat-target.js';
import { recall, remember } from '../../shared/remember.js';
import { hasKeptEdits } from '../../shared/settings/kept-edits.js';
import type { Store } from '../../shared/store.js';
import { targetOf, workspaceOf } from '../../shared/workspace.js';
import type { RootState } from './state.js';

type Screen = Pick<RootState, 'tab'> & { selected: ChatTarget | undefined };

/** With what is known of the agent: the next page can show its conversation before it has read the agents. */
const screenOf = (state: Readonly<RootState>): Screen => {
  const { tab, selected } = state;
  return { tab, selected: selected ? targetOf(state, selected) : undefined };
};

const keyOf = (settings: RootState['settings']): string => `last-screen:${workspaceOf(settings) ?? ''}`;

/**
 * The page ends when its window is closed, which to the user only hides it: the next page opens where this one was.
 * Gives what ends the keeping.
 */
export function keepScreen(store: Store<RootState>): () => void {
  let kept = screenOf(store.state);
  return store.subscribe(() => {
    const { settings, tab } = store.state;
    const screen = screenOf(store.state);
    const isSame = screen.tab === kept.tab && screen.selected === kept.selected;
    if (!settings || tab === 'configuration' || isSame) return; // the configuration lies above the screen
    kept = screen;
    remember(keyOf(settings), screen);
  });
}

/**
 * A configuration that was left in the middle of something is open again. An agent that is gone since then leaves the
 * screen when the agents are read.
 */
export function lastScreen(settings: RootState['settings']): Partial<RootState> {
  const { selected, ...screen } = recall<Screen>(keyOf(settings)) ?? {};
  const isConfiguring = hasKeptEdits('configuration') && ({ tab: 'configuration' } as const);
  return { ...screen, selected: selected?.id, remembered: selected, ...isConfiguring };
}
