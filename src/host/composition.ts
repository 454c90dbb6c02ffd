import { AgentConfigurations } from '../agents/agent-configurations.js';
import { createAgentIcons } from '../agents/agent-icons.js';
import { AgentResources } from '../agents/agent-resources.js';
import type { AgentStore } from '../agents/agent-store.js';
import { noConnections } from '../agents/connections.js';
import { emptyLibrary, noPlugins } from '../agents/global-resources.js';
import { readiness } from '../contracts/agent-state.js';
import type { AgentStateEvent } from '../contracts/agent-state-event.js';
import { agents as agentFamily } from '../contracts/agents.js';
import { codexAuth } from '../contracts/codex-auth.js';
import { discovery } from '../contracts/discovery.js';
import { guides } from '../contracts/guides.js';
import { organization } from '../contracts/organization.js';
import { promptCache, provider } from '../contracts/provider-operations.js';
import { createRegistry } from '../contracts/registry.js';
import { resources as resourceFamily } from '../contracts/resources.js';
import { settings } from '../contracts/settings.js';
import { app } from '../contracts/status.js';
import type { AgentRuntime } from '../runtime/agent-runtime.js';
import { createKivo, gatedKivo } from '../runtime/kivo.js';
import { agentHandlers, readinessHandlers } from './agent-handlers.js';
import { agentReadiness } from './agent-readiness.js';
import { codexAuthHandlers } from './codex-auth-handlers.js';
import { discoveryHandlers } from './discovery-handlers.js';
import { createDispatch } from './dispatch.js';
import { agentsHaveSelections, inputFitsContract, vopraIsThere, workspaceStays } from './gates.js';
import { guideHandlers } from './guide-handlers.js';
import { createInvoke, type Invoke } from './invoke.js';
import { createMarks } from './marks.js';
import { organizationHandlers } from './organization-handlers.js';
import type { VopraAdapter } from './outside-services.js';
import { promptCacheHandlers, providerHandlers } from './provider-handlers.js';
import type { ProviderServices } from './providers.js';
import { resourceHandlers } from './resource-handlers.js';
import { serve } from './service.js';
import { settingsHandlers } from './settings-handlers.js';
import type { SettingsStore } from './settings-store.js';
import { type StatusFacts, statusHandlers } from './status-handlers.js';

/** What agents run with. */
export interface AgentServices extends Omit<ProviderServices, 'store'> {
  readonly runtime: AgentRuntime;
}

export interface Collaborators {
  readonly store: SettingsStore;
  readonly status: StatusFacts;
  readonly agents: AgentStore;
  readonly vopra?: VopraAdapter;
  readonly agent?: AgentServices;
  readonly publishAgentState?: (event: AgentStateEvent) => void;
}

export interface Operations {
  readonly invoke: Invoke;
}

/** Puts the services of one workspace together. A collaborator that is missing takes its operations along, nothing else. */
export function createOperations({
  store,
  status,
  agents,
  vopra,
  agent,
  publishAgentState,
}: Collaborators): Operations {
  const marks = createMarks();
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;
  const [connections, library, plugins] = [noConnections, emptyLibrary, noPlugins];
  const runtime = agent?.runtime;
  const kivo = agent?.kivo ?? createKivo();

  const resources = new AgentResources(agents, { library });
  const icons = createAgentIcons(
    gatedKivo(kivo, () => store.get().kivo.avatars),
    agents,
    (agentId) => publishAgentState?.({ workspaceDirectory: workspaceDirectory(), agentId, kind: 'changed' }),
  );
  const configurations = new AgentConfigurations({ agents, connections, library, plugins, icons });
  const work = { agents, marks, runtime };
  const isWorkspaceBusy = () =>
    [marks.starting, marks.deleting, marks.organizing].some(({ size }) => size > 0) || (runtime?.isBusy() ?? false);
  const prerequisites = agent && { ...agent, store, agents, resources, connections, library, plugins, marks };
  const readinessOf = async (agentId: string) => prerequisites && agentReadiness(prerequisites, agentId);

  const discover = discoveryHandlers(() => registry);
  const services = [
    serve(discovery, discover),
    serve(settings, settingsHandlers({ store, marks, isWorkspaceBusy, agents, runtime })),
    serve(app, statusHandlers(status)),
    serve(promptCache, promptCacheHandlers(store, runtime)),
    serve(provider, agent && providerHandlers({ store, ...agent })),
    serve(codexAuth, agent?.codexAuth && codexAuthHandlers(agent.codexAuth)),
    serve(readiness, prerequisites && readinessHandlers(prerequisites)),
    serve(agentFamily, agentHandlers({ agents, configurations, icons, resources, connections, readinessOf })),
    serve(organization, organizationHandlers(work, kivo)),
    serve(resourceFamily, resourceHandlers(work, resources)),
    serve(guides, guideHandlers),
  ];
  const registry = createRegistry(services.map(({ family }) => family));
  const gates = [
    inputFitsContract(registry),
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
    vopraIsThere(vopra),
  ];
  const dispatch = createDispatch(services, gates);

  return { invoke: createInvoke({ registry, dispatch, workspaceDirectory, publishAgentState, agents }) };
}
