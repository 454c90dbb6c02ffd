import type { AgentRequestContext } from './call.js';

/** A running agent that asks for something, with what matters to the test. */
export const runningAgent = (its: Partial<AgentRequestContext> = {}): AgentRequestContext => ({
  ...{ agentId: 'a', executionId: 'run', workspace: undefined, root: undefined, connectionSources: [] },
  mayHearOfAccounts: async () => true,
  usersWords: async () => '',
  mayGiveWork: async () => true,
  ...its,
});
