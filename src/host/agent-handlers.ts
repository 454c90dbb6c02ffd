import type { z } from 'zod';
import type { AgentConfigurations } from '../agents/agent-configurations.js';
import type { AgentIcons } from '../agents/agent-icons.js';
import { agentPage, agentTextPage } from '../agents/agent-pages.js';
import type { AgentStore } from '../agents/agent-store.js';
import { type VerificationServices, verifyAgent } from '../agents/readiness/verification.js';
import { SYSTEM_AGENT_IDS } from '../contracts/agent.js';
import type { AgentCreateSchema } from '../contracts/agent-changes.js';
import { agentSummary } from '../contracts/agent-list.js';
import type { readiness } from '../contracts/agent-state.js';
import type { agents } from '../contracts/agents.js';
import type { Handlers } from '../contracts/operation.js';
import { agentReadiness, type ReadinessServices } from './agent-readiness.js';
import type { Call } from './call.js';

export interface AgentOperationServices extends VerificationServices {
  readonly agents: AgentStore;
  readonly configurations: AgentConfigurations;
  readonly icons: AgentIcons;
}

export const agentHandlers = (services: AgentOperationServices): Handlers<typeof agents, Call> => ({
  'agents.list': async (page) => agentPage(await services.agents.list(), page),
  'agents.inspect': async (page) => agentTextPage(await services.agents.get(page.agentId), page),
  'agents.validate': ({ configuration }) => services.configurations.validate(configuration),
  'agents.verify': (request) => verifyAgent(services, request),
  'agents.create': async (_input, _refuse, { sent, key, agent }) => {
    const request = sent as z.input<typeof AgentCreateSchema>; // it has passed the contract
    return agentSummary(await services.configurations.create(request, key, agent?.connectionSources));
  },
  'agents.update': async (request, refuse, { agent }) => {
    if (agent && SYSTEM_AGENT_IDS.some((id) => id === request.agentId)) {
      refuse('AGENT_PROTECTED', 'System Agent settings require a direct user action in Settings or CLI.');
    }
    return agentSummary(await services.configurations.update(request, agent?.connectionSources));
  },
  'agents.refreshIcon': ({ agentId, expectedRevision }) => services.icons.refresh(agentId, expectedRevision),
});

export const readinessHandlers = (services: ReadinessServices): Handlers<typeof readiness, Call> => ({
  'agents.state': ({ agentId }) => agentReadiness(services, agentId),
});
