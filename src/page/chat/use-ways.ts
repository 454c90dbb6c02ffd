import { useSetupNavigation } from '../shared/setup-navigation.js';
import { useFact, useSettings } from '../shared/workspace.js';
import type { AgentChatProps } from './conversation.js';
import { useChats } from './use-chats.js';

/** What every conversation can lead to, wherever it is shown. */
export function useWays(agentId: string): Omit<AgentChatProps, 'target'> {
  const store = useChats();
  const { defaultTier } = useSettings();
  const navigation = useSetupNavigation();
  useFact(({ provider }) => provider); // decides whether a message can be sent
  return {
    store,
    defaultTier,
    onOpenConversation: (id) => navigation?.showConversation(id),
    onConfiguration: () => navigation?.open('configuration', {}),
    ...(navigation?.canOpen('preview') && {
      onPreview: (path: string, sha?: string) => navigation.open('preview', { path, sha }),
    }),
    ...(navigation?.canOpen('analysis') && {
      onAnalyse: (executionId: string) => navigation.open('analysis', { agentId, executionId }),
    }),
  };
}
