import type { z } from 'zod';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import type { AgentCreateSchema } from '../../contracts/agents/agent-changes.js';
import { agentSummary } from '../../contracts/agents/agent-list.js';
import { agents as family } from '../../contracts/agents/agents.js';
import { serve } from '../../contracts/serve.js';
import type { AgentConfigurations } from '../agent-configurations.js';
import type { AgentIcons } from '../agent-icons.js';
import { agentPage, agentTextPage } from '../agent-pages.js';
import { type AgentWork, deleteAgent } from '../agent-work.js';
import { agentReadiness, type ReadinessServices } from '../readiness/agent-readiness.js';
import { verifyAgent } from '../readiness/verification.js';

export type AgentServices = ReadinessServices &
  AgentWork & {
    readonly configurations: AgentConfigurations;
    readonly icons: AgentIcons;
  };

const ICON =
  'The hosted service chooses an icon by name, purpose and task of the Agent, which can hold data of connected accounts here. The user asks for one in Agent Settings.';

export function agentHandlers(services: AgentServices) {
  const { agents, configurations, icons } = services;
  const readinessOf = (agentId: string) => agentReadiness(services, agentId);
  return serve(family, {
    'agents.list': async (page) => agentPage(await agents.list(), page),
    'agents.inspect': async (page) => agentTextPage(await agents.get(page.agentId), page),
    'agents.state': ({ agentId }) => readinessOf(agentId),
    'agents.validate': ({ configuration }) => configurations.validate(configuration),
    'agents.verify': (request) => verifyAgent({ ...services, readinessOf }, request),
    'agents.create': async (_input, _refuse, { sent, key, agent }) => {
      const request = sent as z.input<typeof AgentCreateSchema>; // it has passed the contract
      return agentSummary(await configurations.create(request, key, agent?.connectionSources));
    },
    'agents.update': async (request, refuse, { agent }) => {
      if (agent && SYSTEM_AGENT_IDS.some((id) => id === request.agentId)) {
        refuse('AGENT_PROTECTED', 'System Agent settings require a direct user action in Settings or CLI.');
      }
      return agentSummary(await configurations.update(request, agent?.connectionSources));
    },
    async 'agents.refreshIcon'({ agentId, expectedRevision }, refuse, { agent }) {
      if (agent && (await agents.get(agentId)).connectionSources?.length) refuse('AGENT_PROTECTED', ICON);
      return icons.refresh(agentId, expectedRevision);
    },
    'agents.delete': (request) => deleteAgent(services, request),
  });
}
