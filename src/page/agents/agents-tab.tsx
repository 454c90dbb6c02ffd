import { usePart } from '../shared/parts.js';
import { useFact } from '../shared/workspace.js';

/** The conversation with the agent that the user has opened. */
export function AgentsTab() {
  const selected = useFact((state) => state.selected);
  const AgentChat = usePart('AgentChat');
  return selected && AgentChat && <AgentChat key={selected} agentId={selected} />;
}
