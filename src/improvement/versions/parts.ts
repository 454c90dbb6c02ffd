import type { AgentResources, AgentStore, Marks } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { AgentGitRevisions } from './agent-git-revisions.js';
import { type AgentState, stateDigest, versionedConfig } from './agent-state.js';
import type { ProposalStore } from './proposal-store.js';

export interface ImprovementServices {
  readonly agents: Pick<AgentStore, 'access' | 'get'>;
  readonly resources: Pick<AgentResources, 'versionedTexts'>;
  readonly marks: Pick<Marks, 'admit'>;
  readonly runtime: {
    /** Lets the agent's next turn begin anew, with the agent as it is then. */
    newSession(agentId: string, directory: string): unknown;
  };
}

export interface Parts extends ImprovementServices {
  readonly proposals: ProposalStore;
}

/** The versioned part of an agent, from within `access`. */
export const stateOf = async ({ resources }: Parts, agent: AgentRecordSchema): Promise<AgentState> => ({
  config: versionedConfig(agent),
  resources: await resources.versionedTexts(agent),
});

/** What the agent would be if it worked with the texts that it had before it was ever improved. */
export const baseStateOf = (parts: Parts, agent: AgentRecordSchema): Promise<AgentState> =>
  stateOf(parts, { ...agent, harnessResources: undefined });

/** Whether nobody has changed the agent since it became this version. Only folders may have moved. */
export const isVersion = async (parts: Parts, agent: AgentRecordSchema, commit: string): Promise<boolean> =>
  stateDigest(await stateOf(parts, agent)) === stateDigest(await new AgentGitRevisions(agent.directory).read(commit));
