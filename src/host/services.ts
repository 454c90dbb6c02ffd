import { join } from 'node:path';
import {
  AgentCapabilities,
  AgentConfigurations,
  AgentGuidance,
  type AgentIcons,
  AgentMemory,
  AgentResources,
  AgentSessions,
  AgentStore,
  AgentTransfer,
  createAgentIcons,
  createMarks,
  type Marks,
  type PiPlugins,
  ResourceUploads,
  type SkillLibrary,
} from '../agents/service.js';
import {
  type ConnectedAccounts,
  type Connecting,
  closeTransports,
  connectAccounts,
  DisclosureApprovals,
  type OutsideAdapters,
  openConnections,
} from '../connections/service.js';
import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import type { DesktopService, Shell } from '../desktop/service.js';
import {
  type AgentRuntime,
  closeRuntime,
  ExecutionInspection,
  ExecutionPricing,
  ExecutionRecords,
  type OperationRequest,
  openRuntime,
  openWorkers,
  runtimePriceVerifier,
  SessionResults,
  type SkillCredentials,
  SpareWorker,
  type WorkerFork,
} from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import {
  effectiveProfile,
  gatedKivo,
  openProviders,
  PiRuntimeUpdates,
  type Providers,
  runtimeBackend,
} from '../models/service.js';
import { noOntology, type WorkspaceOntology } from '../ontology/service.js';
import { MapSearch, OutputReports, OutputStore, reportModel } from '../outputs/service.js';
import { type Ask, Schedules } from '../schedules/service.js';
import type { SettingsStore } from '../settings/service.js';
import { Skills } from '../skills/service.js';
import type { StatusFacts } from './operations.js';
import { reviewServices } from './review-services.js';
import { type Listed, quiet, Roster } from './roster.js';
import { cannotStartWithout } from './start-error.js';

/** Everybody whom the handlers, the gates and the ladder for running agents can ask. None of them can be missing. */
interface Members extends Omit<Providers, 'credential' | 'credentials'>, Connecting {
  /** The settings, as they were saved last. */
  readonly store: SettingsStore;
  /** Undefined when the host runs without windows. */
  readonly desktop: DesktopService | undefined;
  /** What is under way and keeps other work out. */
  readonly marks: Marks;
  /** The agents of the workspace, and the only way to their files. */
  readonly agents: AgentStore;
  readonly configurations: AgentConfigurations;
  /** The agents' instructions, skills and scripts. */
  readonly resources: AgentResources;
  /** Larger ones on their way. */
  readonly uploads: ResourceUploads;
  /** Writes agents into files, and makes agents of such files. */
  readonly transfer: AgentTransfer;
  readonly icons: AgentIcons;
  readonly memory: AgentMemory;
  /** The prompt examples that agents offer, and their use. */
  readonly guidance: AgentGuidance;
  /** The agents' conversations. */
  readonly sessions: AgentSessions;
  /** The versions of the agent runtime on this computer. */
  readonly runtimeUpdates: PiRuntimeUpdates;
  /** The executions since the start. */
  readonly runtime: AgentRuntime;
  /** What executions have left behind, those of earlier starts included. */
  readonly records: ExecutionRecords;
  /** What executions have shown, and what became of it. */
  readonly results: SessionResults;
  /** What they have left behind, page by page. */
  readonly inspection: ExecutionInspection;
  readonly pricing: ExecutionPricing;
  /** The data of the user's accounts, and the approval to show it to a model. */
  readonly accounts: ConnectedAccounts;
  /** Those that the user gives for a single agent. */
  readonly approvals: DisclosureApprovals;
  /** What agents and the user publish, and whose data went into it. */
  readonly outputs: OutputStore;
  /** Undefined when the host runs without windows. */
  readonly outputDesktop: Shell['outputs'] | undefined;
  /** Converts published files into HTML and PDF reports. Undefined when the host runs without windows. */
  readonly reports: OutputReports | undefined;
  /** Looks up public addresses. */
  readonly maps: MapSearch;
  readonly ontology: WorkspaceOntology;
  /** What agents do at set times. */
  readonly schedules: Schedules;
  /** The skills that the user keeps for all agents. */
  readonly library: SkillLibrary;
  /** All that the user has given to every agent: these skills, their credentials, and packages. */
  readonly skills: Skills;
  readonly skillCredentials: SkillCredentials;
  /** The packages that the user has installed for the agent runtime. */
  readonly plugins: PiPlugins;
  /** What each agent says that it can do. */
  readonly capabilities: AgentCapabilities;
}

export type Services = { readonly [Name in keyof Members]: Listed<Members[Name]> } & Pick<
  Providers,
  'credential' | 'credentials'
> & {
    readonly status: StatusFacts;
    /** The version of the model runtime that agents run with. */
    readonly runtimeVersion: string;
    readonly workspaceDirectory: () => string | null;
    /** Whether the agent works or is about to go. */
    readonly isBusy: (agentId: string) => boolean;
    readonly isWorkspaceBusy: () => boolean;
    readonly publishAgentState: (event: AgentStateEvent) => void;
    /** Throws for what running agents must not do beyond what holds for all. The application itself adds nothing. */
    readonly policy: (request: OperationRequest) => void;
  };

export interface Ground {
  readonly store: SettingsStore;
  readonly shell: Shell;
  readonly version: string;
  /** Starts the agents' workers; without it, each gets a process of its own. */
  readonly fork?: WorkerFork | undefined;
  /** What serves accounts from outside the application. */
  readonly outside?: OutsideAdapters | undefined;
}

/** Opens one service after the other: each gets what it needs of those above it, and ends before them. */
export async function openServices(
  directory: string,
  parts: Disposal,
  { store, shell, version, fork, outside, ask }: Ground & { readonly ask: Ask },
): Promise<Services> {
  const roster = new Roster(parts);
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;
  const publishAgentState = (event: AgentStateEvent) => shell.agentStateChanged(event);

  const { connections, google, ...connecting } = await openConnections(directory, shell.system.secrets, outside).catch(
    cannotStartWithout('settings'),
  );
  const connectionStore = roster.add('connections', connecting.connectionStore, {
    close: (store) => store.settled(),
    isBusy: null,
  });
  const signIns = roster.add('account sign-ins', google, {
    close: (google) => google?.signIns.dispose(),
    isBusy: null,
  });
  await signIns?.signIns.load().catch(cannotStartWithout('signIns'));
  const transports = roster.add('account services', connecting.transports, { close: closeTransports, isBusy: null });

  const connectionResults = quiet(connecting.connectionResults);

  const marks = roster.add('marks', createMarks(), {
    close: null,
    isBusy: ({ starting, deleting, organizing }) => [starting, deleting, organizing].some(({ size }) => size > 0),
  });
  const agents = roster.add('agents', new AgentStore(() => store.workspace()), {
    close: (agents) => agents.settled(),
    isBusy: null,
  });
  await agents.bootstrap().catch(cannotStartWithout('agents'));

  const { environment, credential, credentials, ...providers } = await openProviders(directory, shell.system);
  const codexAuth = roster.add('model sign-in', providers.codexAuth, {
    close: (signIn) => signIn.dispose(),
    isBusy: null,
  });

  const outputs = roster.add('outputs', new OutputStore(directory), {
    close: (outputs) => outputs.settled(),
    isBusy: null,
  });
  outputs.setDiagnosticsEnabled(() => store.get().outputDiagnostics);

  const isLive = (executionId: string): boolean => runtime.isLive(executionId);
  const records = quiet(new ExecutionRecords({ agents, credentials: environment, isLive }));
  const outputPlace = () => store.outputPlace();
  const results = quiet(new SessionResults({ agents, records, outputs, outputPlace }));
  const publish = shell.executionEvent.bind(shell);
  const runtimeUpdates = roster.add(
    'runtime updates',
    new PiRuntimeUpdates(join(directory, 'pi-runtimes'), runtimeBackend(process.env.RURAVO_PI_PACKAGE)),
    { close: (updates) => updates.close(), isBusy: null },
  );
  await runtimeUpdates.load();
  const startWorker = await openWorkers(directory, environment, runtimeUpdates, fork);
  const isUserThere = () => !fork && (shell.service?.isShown ?? false);
  const profile = () => effectiveProfile(store.get());
  const spare = roster.add('spare worker', new SpareWorker(startWorker, environment, isUserThere, profile), {
    close: (spare) => spare.close(),
    isBusy: null,
  });
  const workers = { fork: spare.take, expectFork: () => void spare.prepare() };
  const runtime = roster.add(
    'executions',
    openRuntime({ store, records, outputs, previews: results, publish, ...workers }),
    { close: closeRuntime, isBusy: (runtime) => runtime.isBusy() },
  );
  const cacheFolder = join(directory, 'pricing-cache');
  const verify = runtimePriceVerifier(startWorker);
  const pricing = roster.add('price checks', new ExecutionPricing({ agents, records, verify, profile, cacheFolder }), {
    close: (pricing) => pricing.close(),
    isBusy: null,
  });
  const outputDesktop = shell.service && shell.outputs;
  const reports =
    outputDesktop &&
    new OutputReports(directory, {
      outputs,
      desktop: outputDesktop.reports,
      model: reportModel(runtime, providers.catalog),
    });

  const isBusy = (agentId: string) => marks.deleting.has(agentId) || runtime.isBusy(agentId);

  const scheduled = { store, agents, marks, runtime, records, outputs, ask };
  const schedules = roster.add(
    'schedules',
    new Schedules({ ...scheduled, onRunEnded: (run) => shell.service?.notices.hearRun(run) }),
    { close: (schedules) => schedules.close(), isBusy: (schedules) => schedules.isBusy() },
  );

  const skills = roster.add('skills', new Skills(directory, connecting.connectorSecrets), {
    close: (skills) => skills.settled(),
    isBusy: null,
  });
  const library = quiet(skills.library);
  const plugins = quiet(skills.plugins);
  const icons = createAgentIcons(
    gatedKivo(providers.kivo, () => store.get().kivo.avatars),
    agents,
    (agentId) => publishAgentState({ workspaceDirectory: workspaceDirectory(), agentId, kind: 'changed' }),
  );

  const sessions = quiet(new AgentSessions(agents, records, isBusy));
  const { catalog } = providers;
  const review = reviewServices({ store, catalog, agents, sessions, runtime, connections, workspaceDirectory });

  return {
    store: quiet(store),
    status: { version, platform: process.platform, arch: process.arch, runtime: 'pi-sdk' },
    runtimeVersion: runtimeUpdates.executionVersion(),
    runtimeUpdates,
    workspaceDirectory,
    isBusy,
    isWorkspaceBusy: () => roster.isBusy(),
    publishAgentState,
    policy: () => {},
    desktop: quiet(shell.service), // it ends with the windows
    credential,
    credentials,
    codexAuth,
    catalog: quiet(providers.catalog),
    keys: quiet(providers.keys),
    kivo: quiet(providers.kivo),
    marks,
    agents,
    resources: quiet(new AgentResources(agents, { library })),
    uploads: quiet(new ResourceUploads(agents)),
    icons: quiet(icons),
    configurations: quiet(new AgentConfigurations({ agents, connections, library, plugins, icons })),
    memory: quiet(new AgentMemory(agents)),
    guidance: quiet(
      new AgentGuidance(
        agents,
        gatedKivo(providers.kivo, () => store.get().kivo.promptCategories),
      ),
    ),
    sessions,
    runtime,
    records,
    results,
    inspection: quiet(new ExecutionInspection(agents, records)),
    pricing,
    connections: quiet(connections),
    connectionStore,
    connectorPlugins: quiet(connecting.connectorPlugins),
    connectorSecrets: quiet(connecting.connectorSecrets),
    transports,
    connectionResults,
    google: signIns,
    library,
    plugins,
    accounts: quiet(connectAccounts({ ...review, connectionStore, transports, connectionResults })),
    approvals: quiet(new DisclosureApprovals(review)),
    vopra: quiet(connecting.vopra),
    outputs,
    outputDesktop: quiet(outputDesktop),
    reports: roster.add('report conversions', reports, {
      close: (reports) => reports?.stop(),
      isBusy: (reports) => reports?.isBusy ?? false,
    }),
    maps: quiet(new MapSearch()),
    ontology: quiet(noOntology),
    schedules,
    skills,
    skillCredentials: skills,
    capabilities: quiet(new AgentCapabilities(agents, connections)),
    transfer: roster.add(
      'agent transfers',
      new AgentTransfer({ agents, connections, skills }, join(directory, 'agent-transfers')),
      { close: (transfer) => transfer.settled(), isBusy: (transfer) => transfer.isBusy() },
    ),
  };
}
