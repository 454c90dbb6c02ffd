import { ask } from '../shared/chat-target.js';
import { rowOf, targetOf, useFact, useWorkspace } from '../shared/workspace.js';
import { AgentChat } from './agent-chat.js';
import { useWays } from './use-ways.js';

/** The conversation with the primary assistant, which can suggest another agent. */
export function AskChat() {
  const { store: facts } = useWorkspace();
  const target = useFact((state) => targetOf(state, ask.id)) ?? ask;
  const ways = useWays(ask.id);
  return (
    <AgentChat
      {...ways}
      target={target}
      suggestionTarget={(agentId) => {
        const agent = rowOf(facts.state, agentId);
        return agent?.kind === 'agent' ? agent : undefined;
      }}
      onOpenSuggestion={({ id }, text) => {
        ways.store.prefillSuggestion(id, text);
        ways.onOpenConversation(id);
      }}
    />
  );
}
