import { agentHandlers } from '../agents/operations/agents.js';
import { guidanceHandlers } from '../agents/operations/guidance.js';
import { guideHandlers } from '../agents/operations/guides.js';
import { memoryHandlers } from '../agents/operations/memory.js';
import { organizationHandlers } from '../agents/operations/organization.js';
import { resourceHandlers } from '../agents/operations/resources.js';
import { sessionHandlers } from '../agents/operations/sessions.js';
import { cleanSessionsHourly } from '../agents/service.js';
import { type Families, registry } from '../contracts/families.js';
import type { ServedFamily } from '../contracts/serve.js';
import { desktopHandlers } from '../desktop/operations.js';
import { executionHandlers } from '../executions/operations/executions.js';
import { inspectionHandlers } from '../executions/operations/inspection.js';
import { pricingHandlers } from '../executions/operations/pricing.js';
import { resultHandlers } from '../executions/operations/results.js';
import { routingHandlers } from '../executions/operations/routing.js';
import { toolHandlers } from '../executions/operations/tools.js';
import { fileAccess } from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import { codexAuthHandlers } from '../models/operations/codex-auth.js';
import { providerHandlers } from '../models/operations/models.js';
import { conversionHandlers } from '../outputs/operations/conversion.js';
import { mapHandlers } from '../outputs/operations/maps.js';
import { outputHandlers } from '../outputs/operations.js';
import { settingsHandlers } from '../settings/operations.js';
import { catalogHandlers } from '../skills/operations/catalog.js';
import { credentialHandlers } from '../skills/operations/credentials.js';
import { libraryHandlers } from '../skills/operations/library.js';
import { pluginHandlers } from '../skills/operations/plugins.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { createDispatch } from './dispatch.js';
import { agentsHaveSelections, inputFitsContract, vopraIsOffered, workspaceStays } from './gates.js';
import { createInvoke, type Invoke } from './invoke.js';
import { discoveryHandlers, statusHandlers } from './operations.js';
import { type Ground, openServices, type Services } from './services.js';

/** Who answers each family that the application offers. */
const handlersOf = (services: Services): { readonly [Name in keyof Families]: ServedFamily<Families[Name]> } => ({
  desktop: desktopHandlers(services),
  execution: executionHandlers(services),
  inspection: inspectionHandlers(services),
  pricing: pricingHandlers(services),
  tools: toolHandlers(),
  routing: routingHandlers(services),
  agents: agentHandlers(services),
  organization: organizationHandlers(services),
  resources: resourceHandlers(services),
  sessions: sessionHandlers(services),
  results: resultHandlers(services),
  memory: memoryHandlers(services),
  guidance: guidanceHandlers(services),
  codexAuth: codexAuthHandlers(services),
  provider: providerHandlers(services),
  guides: guideHandlers(),
  outputs: outputHandlers(services),
  conversion: conversionHandlers(services),
  maps: mapHandlers(services),
  skillLibrary: libraryHandlers(services),
  skillCredentials: credentialHandlers(services),
  piPlugins: pluginHandlers(services),
  globalResources: catalogHandlers(services),
  discovery: discoveryHandlers,
  settings: settingsHandlers(services),
  app: statusHandlers(services),
});

export interface Operations {
  readonly invoke: Invoke;
  /** Begins what the application does by itself at set times. */
  readonly startSchedules: () => void;
}

/** Opens the services of one workspace to requests: those of the user, and those of its running agents. */
export async function openOperations(directory: string, parts: Disposal, ground: Ground): Promise<Operations> {
  const services = await openServices(directory, parts, ground);
  const { store, desktop, agents, accounts, runtime, connections, plugins, marks } = services;

  const dispatch = createDispatch(Object.values(handlersOf(services)), [
    inputFitsContract,
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
    vopraIsOffered,
  ]);
  const invoke = createInvoke({ ...services, registry, dispatch });

  desktop?.follow(runtime);
  runtime.setOutputDiagnosticsEnabled(() => store.get().outputDiagnostics);
  runtime.setFileAccessAuthorizer(fileAccess(services));
  runtime.setDisclosureAuthorizer((context, destination) => accounts.disclosure.authorizeModel(context, destination));
  runtime.setOperationInvoker(agentOperationInvoker({ ...services, registry, invoke }));

  return {
    invoke,
    startSchedules: () => void parts.own('conversation clean-up', cleanSessionsHourly(services), (stop) => stop()),
  };
}
