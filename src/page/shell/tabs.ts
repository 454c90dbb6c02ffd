import { phrase } from '../shared/language/translate.js';
import type { RootState, TabId } from './root/state.js';
import type { Screens } from './screens.js';

const labels = {
  chat: phrase('Chat'),
  agents: phrase('Agents'),
  output: phrase('Output'),
  connections: phrase('Resources'),
  configuration: phrase('Configuration'),
} as const satisfies Record<TabId, string>;

export interface ShownTab {
  id: TabId;
  label: string;
}

/** The tabs that have something to show. Without a page of agents, theirs is there while a conversation is open. */
export function shownTabs(screens: Screens, selected: RootState['selected']): ShownTab[] {
  const shown: Record<TabId, unknown> = {
    chat: screens.AgentChat,
    agents: screens.AgentsTable ?? (screens.AgentChat && selected),
    output: screens.OutputBrowser,
    connections: screens.Resources,
    configuration: screens.Configuration,
  };
  return (Object.keys(labels) as TabId[]).filter((id) => shown[id]).map((id) => ({ id, label: labels[id] }));
}
