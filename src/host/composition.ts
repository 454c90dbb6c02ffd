import { createRegistry, type Registry } from '../contracts/registry.js';
import type { Disposal } from '../kernel/disposal.js';
import { agentHandlers } from './agent-handlers.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { codexAuthHandlers } from './codex-auth-handlers.js';
import { desktopHandlers } from './desktop-handlers.js';
import { discoveryHandlers } from './discovery-handlers.js';
import { createDispatch } from './dispatch.js';
import { executionHandlers } from './execution/handlers.js';
import { fileAccess } from './file-access.js';
import { agentsHaveSelections, desktopIsTheUsers, inputFitsContract, vopraIsThere, workspaceStays } from './gates.js';
import { guideHandlers } from './guide-handlers.js';
import { createInvoke, type Invoke } from './invoke.js';
import { memoryHandlers } from './memory-handlers.js';
import { organizationHandlers } from './organization-handlers.js';
import { providerHandlers } from './provider-handlers.js';
import { resourceHandlers } from './resource-handlers.js';
import { routingHandlers } from './routing/handlers.js';
import type { ServedFamily } from './serve.js';
import { createServices, type Foundation, type Services } from './services.js';
import { cleanSessionsHourly } from './session-cleanup.js';
import { sessionHandlers } from './session-handlers.js';
import { settingsHandlers } from './settings-handlers.js';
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
