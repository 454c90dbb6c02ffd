import { agentHandlers } from '../agents/operations/agents.js';
import { guideHandlers } from '../agents/operations/guides.js';
import { memoryHandlers } from '../agents/operations/memory.js';
import { organizationHandlers } from '../agents/operations/organization.js';
import { resourceHandlers } from '../agents/operations/resources.js';
import { sessionHandlers } from '../agents/operations/sessions.js';
import { cleanSessionsHourly } from '../agents/sessions/session-cleanup.js';
import { createRegistry, type Registry } from '../contracts/registry.js';
import type { ServedFamily } from '../contracts/serve.js';
import { desktopHandlers } from '../desktop/operations.js';
import { fileAccess } from '../executions/file-access.js';
import { executionHandlers } from '../executions/operations/executions.js';
import { routingHandlers } from '../executions/operations/routing.js';
import type { Disposal } from '../kernel/disposal.js';
import { codexAuthHandlers } from '../models/operations/codex-auth.js';
import { providerHandlers } from '../models/operations/models.js';
import { settingsHandlers } from '../settings/operations.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { discoveryHandlers } from './discovery-handlers.js';
import { createDispatch } from './dispatch.js';
import { agentsHaveSelections, desktopIsTheUsers, inputFitsContract, vopraIsThere, workspaceStays } from './gates.js';
import { createInvoke, type Invoke } from './invoke.js';
import { createServices, type Foundation, type Services } from './services.js';
import { statusHandlers } from './status-handlers.js';

/** Everybody who answers requests. */
const everyFamily = (services: Services, registry: () => Registry): ServedFamily[] => [
  discoveryHandlers(registry),
  settingsHandlers(services),
  statusHandlers(services),
  desktopHandlers(services),
  providerHandlers(services),
  codexAuthHandlers(services),
  agentHandlers(services),
  organizationHandlers(services),
  resourceHandlers(services),
  memoryHandlers(services),
  sessionHandlers(services),
  executionHandlers(services),
  routingHandlers(services),
  guideHandlers(),
];

export interface Operations {
  readonly invoke: Invoke;
  /** Begins what the application does by itself at set times. It ends with `parts`. */
  readonly startSchedules: (parts: Disposal) => void;
}

/** Opens the services of one workspace to requests: those of the user, and those of its running agents. */
export function createOperations(foundation: Foundation): Operations {
  const services = createServices(foundation);
  const { store, agents, runtime, connections, plugins, marks, desktop, vopra } = services;

  const families = everyFamily(services, () => registry);
  const registry = createRegistry(families.map(({ family }) => family));
  const dispatch = createDispatch(families, [
    inputFitsContract(registry),
    desktopIsTheUsers(desktop),
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
    vopraIsThere(vopra),
  ]);
  const invoke = createInvoke({ ...services, registry, dispatch });

  runtime.setOutputDiagnosticsEnabled(() => store.get().outputDiagnostics);
  runtime.setFileAccessAuthorizer(fileAccess(services));
  runtime.setOperationInvoker(agentOperationInvoker({ ...services, invoke, registry }));

  return {
    invoke,
    startSchedules: (parts) => parts.own('conversation clean-up', cleanSessionsHourly(services), (stop) => stop()),
  };
}
