import type { z } from 'zod';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import type { AgentCreateSchema } from '../../contracts/agents/agent-changes.js';
import { agentSummary } from '../../contracts/agents/agent-list.js';
import { agents as family } from '../../contracts/agents/agents.js';
import { serve } from '../../contracts/serve.js';
import { inFull } from '../../kernel/canonical-path.js';
import type { AgentConfigurations } from '../agent-configurations.js';
import type { AgentIcons } from '../agent-icons.js';
import { agentPage, agentTextPage } from '../agent-pages.js';
import { type AgentWork, deleteAgent } from '../agent-work.js';
import { keepLastCopy, type LastCopyServices } from '../bundles/last-copy.js';
import type { KeptVersions } from '../kept-versions.js';
import { agentReadiness, type ReadinessServices } from '../readiness/agent-readiness.js';
import { verifyAgent } from '../readiness/verification.js';

export type AgentServices = ReadinessServices &
  AgentWork &
  LastCopyServices & {
    readonly configurations: AgentConfigurations;
    readonly icons: AgentIcons;
    readonly versions: KeptVersions;
  };

const ICON =
  'The hosted service chooses an icon by name, purpose and task of the Agent, which can hold data of connected accounts here. The user asks for one in Agent Settings.';

const withFullPaths = <Settings extends { inputs?: string[] | undefined }>(settings: Settings): Settings =>
  settings.inputs ? { ...settings, inputs: settings.inputs.map(inFull) } : settings;

export function agentHandlers(services: AgentServices) {
  const { agents, configurations, icons, versions } = services;
  const readinessOf = (agentId: string) => agentReadiness(services, agentId);
  return serve(family, {
    'agents.list': async (page) => agentPage(await agents.list(), page),
    'agents.inspect': async (page) => agentTextPage(await agents.get(page.agentId), page),
    'agents.state': ({ agentId }) => readinessOf(agentId),
    'agents.validate': ({ configuration }) => configurations.validate(configuration),
    'agents.verify': (request) => verifyAgent({ ...services, readinessOf }, request),
    'agents.create': async (_input, { sent, key, agent }) => {
      const request = withFullPaths(sent as z.input<typeof AgentCreateSchema>); // it has passed the contract
      const asked = Date.now();
      const created = await configurations.create(request, key, agent?.connectionSources);
      const isNew = Date.parse(created.createdAt) >= asked; // a repeated request gives the one that is there
      if (agent && isNew) await versions.noteMade(agent, created.id);
      return agentSummary(created);
    },
    'agents.update': async (request, { refuse, agent }) => {
      if (agent && SYSTEM_AGENT_IDS.some((id) => id === request.agentId)) {
        refuse('AGENT_PROTECTED', 'System Agent settings require a direct user action in Settings or CLI.');
      }
      const patch = withFullPaths(request.patch);
      const before = await versions.before(agent);
      return agentSummary(await configurations.update({ ...request, patch }, agent?.connectionSources, before));
    },
    async 'agents.refreshIcon'({ agentId, expectedRevision }, { refuse, agent }) {
      if (agent && (await agents.get(agentId)).connectionSources?.length) refuse('AGENT_PROTECTED', ICON);
      return icons.refresh(agentId, expectedRevision);
    },
    'agents.delete': (request, { agent: asking }) =>
      deleteAgent(services, request, asking && ((agent) => keepLastCopy(services, agent))),
  });
}
