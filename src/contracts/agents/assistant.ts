/** The primary assistant: "Ask" in the window. */
export const ASSISTANT_ID = 'dar-idovad';

/** What an agent is to whoever writes to it: the assistant, the creator of agents, or any other one. */
export function targetKindOf(agentId: string): 'ask' | 'create' | 'agent' {
  if (agentId === ASSISTANT_ID) return 'ask';
  return agentId === 'create-agent' ? 'create' : 'agent';
}
