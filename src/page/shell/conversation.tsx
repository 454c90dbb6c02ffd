import type { ComponentType } from 'react';
import { ask, type ChatTarget } from '../shared/chat-target.js';
import { useStore } from '../shared/store.js';
import type { Root } from './root/root.js';
import { rowOf } from './root/state.js';
import type { AgentChatProps, Screens } from './screens.js';

interface Props {
  root: Root;
  screens: Screens;
  Chat: ComponentType<AgentChatProps>;
}

/** What every conversation can lead to, wherever it is shown. */
function useWays({ root, screens }: Props, { id, name }: ChatTarget) {
  const { store, navigation } = root;
  const chats = useStore(store, (state) => state.chats);
  const defaultTier = useStore(store, (state) => state.settings?.defaultTier ?? 'medium');
  return {
    store: chats,
    defaultTier,
    onOpenConversation: (target: ChatTarget) => navigation.openConversation(target),
    onConfiguration: () => navigation.chooseTab('configuration'),
    ...(screens.OutputPreview && { onPreview: (path: string, sha?: string) => navigation.preview(path, sha) }),
    ...(screens.ExecutionAnalysis && { onAnalyse: (executionId: string) => navigation.analyse(id, name, executionId) }),
  };
}

export function AskConversation(props: Props) {
  const { root, Chat } = props;
  const { store, navigation } = root;
  const target = useStore(store, (state) => rowOf(state, ask.id)) ?? ask;
  const ways = useWays(props, target);
  return (
    <Chat
      {...ways}
      target={target}
      suggestionTarget={(agentId) => {
        const agent = rowOf(store.state, agentId);
        return agent?.kind === 'agent' ? agent : undefined;
      }}
      onOpenSuggestion={(agent, text) => {
        ways.store.prefillSuggestion(agent.id, text);
        navigation.openConversation(agent);
      }}
    />
  );
}

/** Of the agent that the Agents tab shows. Give it the agent's id as its key. */
export function AgentConversation({ target, ...props }: Props & { target: ChatTarget }) {
  const { root, screens, Chat } = props;
  const row = useStore(root.store, (state) => rowOf(state, target.id));
  const showsOutput = screens.OutputBrowser && row?.kind === 'agent';
  return (
    <Chat
      {...useWays(props, target)}
      target={target}
      {...(screens.AgentsTable && { onBack: () => root.navigation.closeConversation() })}
      {...(showsOutput && { onOutput: () => root.navigation.showOutput(row) })}
    />
  );
}
