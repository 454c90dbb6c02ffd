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
import { Refusal } from '../contracts/operation.js';
import { type ServedFamily, serve } from '../contracts/serve.js';
import { desktopHandlers } from '../desktop/operations.js';
import { executionHandlers } from '../executions/operations/executions.js';
import { inspectionHandlers } from '../executions/operations/inspection.js';
import { pricingHandlers } from '../executions/operations/pricing.js';
import { resultHandlers } from '../executions/operations/results.js';
import { routingHandlers } from '../executions/operations/routing.js';
import { toolHandlers } from '../executions/operations/tools.js';
import { type Authorities, EarlierWork, fileAccess } from '../executions/service.js';
import { evaluationHandlers } from '../improvement/operations/evaluations.js';
import { improvementHandlers } from '../improvement/operations/improvements.js';
import type { Ground } from '../kernel/roster.js';
import { codexAuthHandlers } from '../models/operations/codex-auth.js';
import { providerHandlers } from '../models/operations/models.js';
import { runtimeUpdateHandlers } from '../models/operations/runtime-updates.js';
import { snapshotHandlers } from '../network/operations/device-snapshots.js';
import { syslogHandlers } from '../network/operations/syslog.js';
import { ontologyHandlers } from '../ontology/operations.js';
import { conversionHandlers } from '../outputs/operations/conversion.js';
import { mapHandlers } from '../outputs/operations/maps.js';
import { outputHandlers } from '../outputs/operations/outputs.js';
import { scheduleHandlers } from '../schedules/operations.js';
import type { Ask } from '../schedules/service.js';
import { settingsHandlers } from '../settings/operations.js';
import { catalogHandlers } from '../skills/operations/catalog.js';
import { credentialHandlers } from '../skills/operations/credentials.js';
import { libraryHandlers } from '../skills/operations/library.js';
import { pluginHandlers } from '../skills/operations/plugins.js';
import { Consent } from './agent-invoker/consent.js';
import { agentOperationInvoker } from './agent-invoker/invoker.js';
import { discoveryHandlers, statusHandlers } from './operations.js';
import { createDispatch } from './requests/dispatch.js';
import {
  agentsHaveSelections,
  connectionsStay,
  dataStays,
  inputFitsContract,
  vopraSessionStays,
  workspaceReturns,
  workspaceStays,
} from './requests/gates.js';
import { createInvoke, type Invoke } from './requests/invoke.js';
import { type Given, openServices, type Services } from './services.js';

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
  improvements: improvementHandlers(services),
  evaluations: evaluationHandlers(services),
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
  ontology: ontologyHandlers(services),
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
  deviceSnapshots: snapshotHandlers(services),
  syslog: syslogHandlers(services),
  discovery: discoveryHandlers,
  settings: settingsHandlers(services),
  app: statusHandlers(services),
});

export interface Operations {
  readonly invoke: Invoke;
  readonly services: Services;
  /** Begins what the application does by itself at set times. */
  readonly startSchedules: () => void;
}

/** Opens the services of one workspace to requests: those of the user, and those of its running agents. */
export async function openOperations(ground: Ground, given: Given): Promise<Operations> {
  const ask: Ask = async (operation, input, behind = { actsForUser: false, handoffSources: [] }) => {
    const data = await dispatch(operation, input, { userStarted: false, ...behind });
    return data as DataOf<typeof operation>;
  };
  const authorities: Authorities = {
    invoke: (...request) => answerAgent(...request),
    fileAccess: (...files) => mayRead(...files),
    disclosure: (context, destination) => services.accounts.disclosure.authorizeModel(context, destination),
    ownChange: (context, change, { id }) => services.versions.beforeOwnChange(context, change, id),
    release: ({ id, agentContext }) => services.accounts.release(id, agentContext),
    isDiagnosed: () => given.store.get().outputDiagnostics,
  };
  const services = await openServices(ground, given, { ask, authorities });
  const { desktop, agents, runtime, schedules, connections, plugins, marks, outputs, store } = services;

  const served = Object.entries(handlersOf(services)).map(([name, family]) =>
    given.without.some((missing) => missing === name)
      ? serve(family.family, new Refusal('RUNTIME_UNAVAILABLE'))
      : family,
  );
  const dispatch = createDispatch(served, [
    dataStays(ground.directory),
    workspaceReturns(given.store),
    connectionsStay(marks),
    inputFitsContract,
    agentsHaveSelections(agents, plugins, connections),
    workspaceStays(marks),
    vopraSessionStays([services.deviceSnapshots, services.syslog]),
  ]);
  const invoke = createInvoke({ ...services, registry, dispatch });
  const earlierWork = new EarlierWork(services);
  const mayRead = fileAccess({ ...services, earlierWork });
  const consent = new Consent(services.desktop);
  const answerAgent = agentOperationInvoker({ ...services, earlierWork, registry, invoke, consent });

  desktop?.follow({
    isBusy: () => ground.roster.isAtWork(),
    expect: () => runtime.expect(),
    status: (executionId) => runtime.status(executionId),
    showOutput: (path, show) => outputs.reveal(store.outputPlace(), path, show),
  });
  return {
    invoke,
    services,
    startSchedules: () => {
      ground.roster.add('conversation clean-up', cleanSessionsHourly(services), {
        close: (stop) => stop(),
        holdsWorkspace: null,
        isAtWork: null,
      });
      schedules.start();
    },
  };
}
