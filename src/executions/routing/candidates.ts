import type { AgentCapabilities, AgentStore, Marks } from '../../agents/service.js';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { ASSISTANT_ID } from '../../contracts/agents/assistant.js';
import type { RoutingCandidate } from './agent-routing.js';

type Capability = NonNullable<RoutingCandidate['capability']>;

export interface CandidateServices {
  readonly agents: Pick<AgentStore, 'list'>;
  readonly marks: Pick<Marks, 'has'>;
  readonly capabilities: Pick<AgentCapabilities, 'read'>;
}

/** The agents that are neither put away nor about to be. */
export async function presentAgents({ agents, marks }: CandidateServices): Promise<AgentRecordSchema[]> {
  return (await agents.list()).filter(({ id, archived }) => !archived && !marks.has('organizing', id));
}

/** To whom a conversation can be handed. */
export type Destination = Omit<RoutingCandidate, 'capability'>;

export async function destinations(services: CandidateServices): Promise<Destination[]> {
  const present = await presentAgents(services);
  return present
    .filter(({ id }) => id !== ASSISTANT_ID)
    .map(({ id, name, purpose, defaultTask: when }) => {
      const kind = id === 'create-agent' ? ('create' as const) : ('agent' as const);
      return { id, name, kind, purpose, when };
    });
}

/** Destinations with what each can do, for which its files are read: ask about those alone that somebody will see. */
export const withCapabilities = (
  { capabilities }: Pick<CandidateServices, 'capabilities'>,
  agents: readonly Destination[],
): Promise<RoutingCandidate[]> =>
  Promise.all(
    agents.map(async (agent) => {
      const capability = await capabilities.read(agent.id).catch(() => unknownCapability(agent.purpose));
      return { ...agent, capability: shownCapability(capability) };
    }),
  );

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
