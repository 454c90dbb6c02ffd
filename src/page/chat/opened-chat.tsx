import type { Parts } from '../shared/parts.js';
import { useScreenNavigation } from '../shared/screen-navigation.js';
import { targetOf, useFact } from '../shared/workspace.js';
import { AgentChat } from './agent-chat.js';
import { useWays } from './use-ways.js';

/** The conversation with an agent that the user has opened. Nothing until the page knows of that agent. */
export function OpenedChat({ agentId, onBack }: Parts['AgentChat']) {
  const target = useFact((state) => targetOf(state, agentId));
  const ways = useWays(agentId);
  const navigation = useScreenNavigation();
  if (!target) return null;
  const onOutput = () => navigation?.open('output', { agentId });
  return (
    <AgentChat
      {...ways}
      target={target}
      {...(onBack && { onBack })}
      {...(target.kind === 'agent' && navigation?.canOpen('output') && { onOutput })}
    />
  );
}
