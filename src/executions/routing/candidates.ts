import type { AgentStore, Marks } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { type RoutingCandidate, routingCandidates } from './agent-routing.js';

type Capability = NonNullable<RoutingCandidate['capability']>;

/** What each agent has proved able to do. */
export interface AgentCapabilities {
  /** Without it, agents are described by their configuration alone. */
  readonly areKept: boolean;
  read(agentId: string): Promise<Capability>;
}

/** Stands in where no record of them is kept. */
export const noCapabilities: AgentCapabilities = {
  areKept: false,
  read: async (agentId) => {
    throw new Error(`Nothing is known of what ${agentId} can do.`);
  },
};

export interface CandidateServices {
  readonly agents: Pick<AgentStore, 'list'>;
  readonly marks: Pick<Marks, 'organizing'>;
  readonly capabilities: AgentCapabilities;
}

/** The agents that are neither put away nor about to be. */
export async function presentAgents({ agents, marks }: CandidateServices): Promise<AgentRecordSchema[]> {
  return (await agents.list()).filter(({ id, archived }) => !archived && !marks.organizing.has(id));
}

/** To whom a conversation can be handed. */
export async function handoffCandidates(services: CandidateServices): Promise<RoutingCandidate[]> {
  const { capabilities } = services;
  const present = await presentAgents(services);
  if (!capabilities.areKept) return routingCandidates(present);
  return Promise.all(
    present
      .filter(({ id }) => id !== 'dar-idovad')
      .map(async ({ id, name, purpose, defaultTask: when }) => {
        const capability = await capabilities.read(id).catch(() => unknownCapability(purpose));
        const kind = id === 'create-agent' ? ('create' as const) : ('agent' as const);
        return { id, name, kind, purpose, when, capability: shownCapability(capability) };
      }),
  );
}

const unknownCapability = (purpose: string): Capability => ({
  status: 'configured',
  summary: purpose,
  revision: 0,
  updatedAt: null,
  limitations: 'Capability state is unavailable; inspect this Agent before relying on its current coverage.',
});

function shownCapability({ summary, limitations, status, revision, updatedAt }: Capability): Capability {
  if (status !== 'stale') return { summary, limitations, status, revision, updatedAt };
  return {
    summary: 'Previous observation is stale; inspect current resources before relying on it.',
    limitations: 'Configuration, resources or freshness changed.',
    status,
    revision,
    updatedAt,
  };
}
