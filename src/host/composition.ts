import { AgentConfigurations } from '../agents/agent-configurations.js';
import { createAgentIcons } from '../agents/agent-icons.js';
import { AgentResources } from '../agents/agent-resources.js';
import type { AgentStore } from '../agents/agent-store.js';
import { noConnections } from '../agents/connections.js';
import { emptyLibrary, noPlugins } from '../agents/global-resources.js';
import { AgentMemory } from '../agents/memory/agent-memory.js';
import { AgentSessions } from '../agents/sessions/agent-sessions.js';
import { readiness } from '../contracts/agent-state.js';
import type { AgentStateEvent } from '../contracts/agent-state-event.js';
import { agents as agentFamily } from '../contracts/agents.js';
import { codexAuth } from '../contracts/codex-auth.js';
import { desktop as desktopFamily } from '../contracts/desktop.js';
import { discovery } from '../contracts/discovery.js';
import { execution } from '../contracts/execution-operations.js';
import { guides } from '../contracts/guides.js';
import { memory as memoryFamily } from '../contracts/memory.js';
import { organization } from '../contracts/organization.js';
import { promptCache, provider } from '../contracts/provider-operations.js';
import { createRegistry } from '../contracts/registry.js';
import { resources as resourceFamily } from '../contracts/resources.js';
import { routing } from '../contracts/routing.js';
import { sessions as sessionFamily } from '../contracts/sessions.js';
import { settings } from '../contracts/settings.js';
import { app } from '../contracts/status.js';
import type { AgentRuntime } from '../runtime/agent-runtime.js';
import { ExecutionRecords } from '../runtime/execution-records.js';
import { createKivo, gatedKivo } from '../runtime/kivo.js';
import { agentHandlers, readinessHandlers } from './agent-handlers.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { agentReadiness } from './agent-readiness.js';
import { codexAuthHandlers } from './codex-auth-handlers.js';
import type { DesktopService } from './desktop/desktop-service.js';
import { desktopHandlers } from './desktop-handlers.js';
import { discoveryHandlers } from './discovery-handlers.js';
import { createDispatch } from './dispatch.js';
import { executionHandlers } from './execution/handlers.js';
import { fileAccess } from './file-access.js';
import { agentsHaveSelections, desktopIsTheUsers, inputFitsContract, vopraIsThere, workspaceStays } from './gates.js';
import { guideHandlers } from './guide-handlers.js';
import { createInvoke, type Invoke } from './invoke.js';
import { createMarks } from './marks.js';
import { memoryHandlers } from './memory-handlers.js';
import { organizationHandlers } from './organization-handlers.js';
import type { VopraAdapter } from './outside-services.js';
import { promptCacheHandlers, providerHandlers } from './provider-handlers.js';
import type { ProviderServices } from './providers.js';
import { resourceHandlers } from './resource-handlers.js';
import { createRouting } from './routing/create-routing.js';
import { routingHandlers } from './routing/handlers.js';
import { serve } from './service.js';
import { cleanSessionsHourly } from './session-cleanup.js';
import { sessionHandlers } from './session-handlers.js';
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
  readonly desktop?: DesktopService;
}

export interface Operations {
  readonly invoke: Invoke;
  /** Puts old conversations away from time to time, until the function that it gives is called. */
  readonly cleanSessions: () => () => void;
}

/** Puts the services of one workspace together. A collaborator that is missing takes its operations along, nothing else. */
export function createOperations({
  store,
  status,
  agents,
  vopra,
  agent,
  publishAgentState,
  desktop,
}: Collaborators): Operations {
  const marks = createMarks();
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;
  const [connections, library, plugins] = [noConnections, emptyLibrary, noPlugins];
  const runtime = agent?.runtime;
  const kivo = agent?.kivo ?? createKivo();

  const resources = new AgentResources(agents, { library });
  const icons = createAgentIcons(
    gatedKivo(kivo, () => agent?.kivo !== undefined && store.get().kivo.avatars), // isolated runs need no avatars
    agents,
    (agentId) => publishAgentState?.({ workspaceDirectory: workspaceDirectory(), agentId, kind: 'changed' }),
  );
  const configurations = new AgentConfigurations({ agents, connections, library, plugins, icons });
  const work = { agents, marks, runtime };
  const isWorkspaceBusy = () =>
    [marks.starting, marks.deleting, marks.organizing].some(({ size }) => size > 0) || (runtime?.isBusy() ?? false);
  const records = new ExecutionRecords({ agents, isLive: (executionId) => runtime?.isLive(executionId) ?? false });
  const isBusy = (agentId: string) => marks.deleting.has(agentId) || (runtime?.isBusy(agentId) ?? false);
  const sessions = new AgentSessions(agents, records, isBusy);
  const memory = new AgentMemory(agents);
  const prerequisites = agent && { ...agent, store, agents, resources, connections, library, plugins, marks, sessions };
  const runs = prerequisites && { ...prerequisites, memory, records };
  const router = gatedKivo(kivo, () => store.get().kivo.routing);
  const readinessOf = async (agentId: string) => prerequisites && agentReadiness(prerequisites, agentId);

  const discover = discoveryHandlers(() => registry);
  const services = [
    serve(discovery, discover),
    serve(settings, settingsHandlers({ store, marks, isWorkspaceBusy, agents, runtime })),
    serve(app, statusHandlers(status)),
    serve(desktopFamily, desktop && desktopHandlers(desktop)),
    serve(promptCache, promptCacheHandlers(store, runtime)),
    serve(provider, agent && providerHandlers({ store, ...agent })),
    serve(codexAuth, agent?.codexAuth && codexAuthHandlers(agent.codexAuth)),
    serve(execution, runs && executionHandlers(runs)),
    serve(routing, runs && routingHandlers(createRouting(runs, router))),
    serve(readiness, prerequisites && readinessHandlers(prerequisites)),
    serve(agentFamily, agentHandlers({ agents, configurations, icons, resources, connections, readinessOf })),
    serve(organization, organizationHandlers(work, kivo)),
    serve(resourceFamily, resourceHandlers(work, resources)),
    serve(sessionFamily, agent && sessionHandlers(sessions, marks)),
    serve(memoryFamily, memoryHandlers(memory)),
    serve(guides, guideHandlers),
  ];
  const registry = createRegistry(services.map(({ family }) => family));
  const gates = [
    inputFitsContract(registry),
    desktopIsTheUsers(desktop),
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
    vopraIsThere(vopra),
  ];
  const dispatch = createDispatch(services, gates);

  const invoke = createInvoke({ registry, dispatch, workspaceDirectory, publishAgentState, agents, sessions });
  runtime?.setOutputDiagnosticsEnabled(() => store.get().outputDiagnostics);
  runtime?.setFileAccessAuthorizer(fileAccess({ store, agents }));
  runtime?.setOperationInvoker(
    agentOperationInvoker({ invoke, registry, agents, connections, runtime, records, vopra }),
  );
  return { invoke, cleanSessions: () => cleanSessionsHourly({ agents, sessions, marks, isBusy }) };
}
