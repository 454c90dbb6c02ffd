import { useScreenNavigation } from '../shared/screen-navigation.js';
import { rowOf, useFact, useSettings } from '../shared/workspace.js';
import type { AgentChatProps } from './conversation.js';
import { useChats } from './use-chats.js';

/** What every conversation can lead to, wherever it is shown. */
export function useWays(agentId: string): Omit<AgentChatProps, 'target'> {
  const store = useChats();
  const { defaultTier } = useSettings();
  const navigation = useScreenNavigation();
  useFact(({ provider }) => provider); // decides whether a message can be sent
  const isActive = useFact((state) => rowOf(state, agentId)?.archived === false);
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
    ...(isActive &&
      navigation?.canOpen('improve') && {
        onImprove: (executionId?: string) => navigation.open('improve', { agentId, executionId }),
      }),
  };
}
