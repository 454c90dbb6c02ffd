import { agentHandlers } from '../agents/operations/agents.js';
import { bundleHandlers } from '../agents/operations/bundles.js';
import { capabilityHandlers } from '../agents/operations/capabilities.js';
import { guidanceHandlers } from '../agents/operations/guidance.js';
import { guideHandlers } from '../agents/operations/guides.js';
import { memoryHandlers } from '../agents/operations/memory.js';
import { organizationHandlers } from '../agents/operations/organization.js';
import { resourceHandlers } from '../agents/operations/resources.js';
import { sessionHandlers } from '../agents/operations/sessions.js';
import { uploadHandlers } from '../agents/operations/uploads.js';
import { cleanSessionsHourly } from '../agents/service.js';
import { accessHandlers } from '../connections/operations/access.js';
import { changeHandlers } from '../connections/operations/changes.js';
import { connectionHandlers } from '../connections/operations/connections.js';
import { connectorHandlers, connectorPluginHandlers } from '../connections/operations/connectors.js';
import { creationHandlers } from '../connections/operations/creations.js';
import { databaseHandlers } from '../connections/operations/databases.js';
import { disclosureHandlers } from '../connections/operations/disclosure.js';
import { draftHandlers } from '../connections/operations/drafts.js';
import { mailHandlers } from '../connections/operations/mail.js';
import { readHandlers } from '../connections/operations/reads.js';
import { removalHandlers } from '../connections/operations/removals.js';
import { setupHandlers } from '../connections/operations/setups.js';
import { signInHandlers } from '../connections/operations/sign-in.js';
import { vopraHandlers } from '../connections/operations/vopra.js';
import { type DataOf, type Families, registry } from '../contracts/families.js';
import type { ServedFamily } from '../contracts/serve.js';
import { desktopHandlers } from '../desktop/operations.js';
import { executionHandlers } from '../executions/operations/executions.js';
import { inspectionHandlers } from '../executions/operations/inspection.js';
import { pricingHandlers } from '../executions/operations/pricing.js';
import { resultHandlers } from '../executions/operations/results.js';
import { routingHandlers } from '../executions/operations/routing.js';
import { toolHandlers } from '../executions/operations/tools.js';
import { EarlierWork, fileAccess } from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import { codexAuthHandlers } from '../models/operations/codex-auth.js';
import { providerHandlers } from '../models/operations/models.js';
import { runtimeUpdateHandlers } from '../models/operations/runtime-updates.js';
import { conversionHandlers } from '../outputs/operations/conversion.js';
import { mapHandlers } from '../outputs/operations/maps.js';
import { outputHandlers } from '../outputs/operations.js';
import { scheduleHandlers } from '../schedules/operations.js';
import type { Ask } from '../schedules/service.js';
import { settingsHandlers } from '../settings/operations.js';
import { catalogHandlers } from '../skills/operations/catalog.js';
import { credentialHandlers } from '../skills/operations/credentials.js';
import { libraryHandlers } from '../skills/operations/library.js';
import { pluginHandlers } from '../skills/operations/plugins.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { createDispatch } from './dispatch.js';
import { agentsHaveSelections, connectionsStay, inputFitsContract, workspaceStays } from './gates.js';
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
  uploads: uploadHandlers(services),
  sessions: sessionHandlers(services),
  results: resultHandlers(services),
  memory: memoryHandlers(services),
  guidance: guidanceHandlers(services),
  capabilities: capabilityHandlers(services),
  bundles: bundleHandlers(services),
  codexAuth: codexAuthHandlers(services),
  provider: providerHandlers(services),
  piRuntime: runtimeUpdateHandlers(services),
  guides: guideHandlers(),
  outputs: outputHandlers(services),
  conversion: conversionHandlers(services),
  maps: mapHandlers(services),
  skillLibrary: libraryHandlers(services),
  skillCredentials: credentialHandlers(services),
  piPlugins: pluginHandlers(services),
  globalResources: catalogHandlers(services),
  schedules: scheduleHandlers(services),
  connections: connectionHandlers(services),
  connectionAccess: accessHandlers(services),
  connectionSignIn: signInHandlers(services),
  connectors: connectorHandlers(services),
  connectorDrafts: draftHandlers(services),
  connectionCreation: creationHandlers(services),
  connectionSetup: setupHandlers(services),
  connectionChanges: changeHandlers(services),
  connectionReads: readHandlers(services),
  disclosure: disclosureHandlers(services),
  connectionRemoval: removalHandlers(services),
  database: databaseHandlers(services),
  mail: mailHandlers(services),
  vopra: vopraHandlers(services),
  connectorPlugins: connectorPluginHandlers(services),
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
  const ask: Ask = async (operation, input) => {
    const data = await dispatch(operation, input, { userStarted: false, handoffSources: [] });
    return data as DataOf<typeof operation>;
  };
  const services = await openServices(directory, parts, { ...ground, ask });
  const { store, desktop, agents, accounts, runtime, schedules, connections, plugins, marks } = services;

  const dispatch = createDispatch(Object.values(handlersOf(services)), [
    connectionsStay(marks),
    inputFitsContract,
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
  ]);
  const invoke = createInvoke({ ...services, registry, dispatch });

  desktop?.follow({
    isBusy: () => runtime.isBusy() || schedules.isBusy(),
    expect: () => runtime.expect(),
    status: (executionId) => runtime.status(executionId),
  });
  runtime.setOutputDiagnosticsEnabled(() => store.get().outputDiagnostics);
  const earlierWork = new EarlierWork(services);
  runtime.setFileAccessAuthorizer(fileAccess({ ...services, earlierWork }));
  runtime.setDisclosureAuthorizer((context, destination) => accounts.disclosure.authorizeModel(context, destination));
  runtime.setRelease(({ id, agentContext }) => accounts.release(id, agentContext));
  runtime.setOperationInvoker(agentOperationInvoker({ ...services, earlierWork, registry, invoke }));

  return {
    invoke,
    startSchedules: () => {
      parts.own('conversation clean-up', cleanSessionsHourly(services), (stop) => stop());
      schedules.start();
    },
  };
}
