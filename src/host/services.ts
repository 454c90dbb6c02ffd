import { AgentConfigurations } from '../agents/agent-configurations.js';
import { createAgentIcons } from '../agents/agent-icons.js';
import { AgentResources } from '../agents/agent-resources.js';
import type { AgentStore } from '../agents/agent-store.js';
import { noConnections } from '../agents/connections.js';
import { emptyLibrary, noPlugins } from '../agents/global-resources.js';
import { createMarks } from '../agents/marks.js';
import { AgentMemory } from '../agents/memory/agent-memory.js';
import { AgentSessions } from '../agents/sessions/agent-sessions.js';
import type { VopraAdapter } from '../connections/vopra-adapter.js';
import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import type { DesktopService } from '../desktop/desktop-service.js';
import type { AgentRuntime } from '../executions/agent-runtime.js';
import { ExecutionRecords } from '../executions/execution-records.js';
import { createKivo, gatedKivo } from '../models/kivo.js';
import type { Providers } from '../models/providers.js';
import type { SettingsStore } from '../settings/settings-store.js';
import type { StatusFacts } from './status-handlers.js';

/** What is open before a workspace has its services. What may be missing takes its operations along, nothing else. */
export interface Foundation extends Providers {
  readonly store: SettingsStore;
  readonly status: StatusFacts;
  readonly agents: AgentStore;
  readonly runtime: AgentRuntime;
  /** The version of the model runtime that agents run with. */
  readonly runtimeVersion: string;
  readonly publishAgentState?: (event: AgentStateEvent) => void;
  readonly desktop?: DesktopService;
  readonly vopra?: VopraAdapter;
}

export type Services = ReturnType<typeof createServices>;

/** Creates the services of one workspace. Each gets what it needs of those above it. */
export function createServices(foundation: Foundation) {
  const { store, agents, runtime, publishAgentState } = foundation;
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;

  const marks = createMarks();
  const isBusy = (agentId: string) => marks.deleting.has(agentId) || runtime.isBusy(agentId);
  /** Whether something works in the workspace folder, which it would lose. */
  const isWorkspaceBusy = () =>
    runtime.isBusy() || [marks.starting, marks.deleting, marks.organizing].some(({ size }) => size > 0);

  const [connections, library, plugins] = [noConnections, emptyLibrary, noPlugins];
  const kivo = foundation.kivo ?? createKivo();

  const resources = new AgentResources(agents, { library });
  const icons = createAgentIcons(
    gatedKivo(kivo, () => foundation.kivo !== undefined && store.get().kivo.avatars), // isolated runs need no avatars
    agents,
    (agentId) => publishAgentState?.({ workspaceDirectory: workspaceDirectory(), agentId, kind: 'changed' }),
  );
  const configurations = new AgentConfigurations({ agents, connections, library, plugins, icons });
  const memory = new AgentMemory(agents);

  const records = new ExecutionRecords({ agents, isLive: (executionId) => runtime.isLive(executionId) });
  const sessions = new AgentSessions(agents, records, isBusy);

  return {
    ...foundation,
    workspaceDirectory,
    marks,
    isBusy,
    isWorkspaceBusy,
    connections,
    library,
    plugins,
    kivo,
    resources,
    icons,
    configurations,
    memory,
    records,
    sessions,
  };
}
