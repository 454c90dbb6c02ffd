import { useState } from 'react';
import { focusTab } from '../shared/focus-tab.js';
import { usePart } from '../shared/parts.js';
import type { PanelProps } from '../shared/screen.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { Store } from '../shared/store.js';
import { useFact, useSettings, workspaceOf } from '../shared/workspace.js';
import { AgentsPage } from './agents-page.js';
import { defaultLibraryView } from './library/library-view.js';

/** Another workspace has other agents, and other groups. */
export const AgentsTab = ({ api }: PanelProps) => <Agents key={workspaceOf(useSettings())} api={api} />;

/** The conversation with the agent that the user has opened, or all agents. */
function Agents({ api }: PanelProps) {
  const selected = useFact((state) => state.selected);
  const navigation = useScreenNavigation();
  const AgentChat = usePart('AgentChat');
  const [view] = useState(() => new Store(defaultLibraryView)); // found again when the conversation is left
  const leave = () => {
    navigation?.closeConversation();
    setTimeout(focusTab);
  };
  if (!selected) return <AgentsPage api={api} view={view} />;
  return AgentChat && <AgentChat key={selected} agentId={selected} onBack={leave} />;
}
