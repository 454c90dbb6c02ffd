import { join } from 'node:path';
import { PI_VERSION } from '@ulmira/pi-runtime/version';
import {
  AgentConfigurations,
  AgentGuidance,
  type AgentIcons,
  AgentMemory,
  AgentResources,
  type AgentSchedules,
  AgentSessions,
  AgentStore,
  createAgentIcons,
  createMarks,
  type Marks,
  noSchedules,
  type PiPlugins,
  type SkillLibrary,
} from '../agents/service.js';
import {
  type ConnectedAccounts,
  type Connections,
  ConnectorSecrets,
  noAccounts,
  noConnections,
  noVopra,
  type VopraAdapter,
} from '../connections/service.js';
import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import type { DesktopService, Shell } from '../desktop/service.js';
import {
  type AgentCapabilities,
  type AgentRuntime,
  closeRuntime,
  ExecutionInspection,
  ExecutionPricing,
  ExecutionRecords,
  noCapabilities,
  type OperationRequest,
  openRuntime,
  openWorkers,
  runtimePriceVerifier,
  SessionResults,
  type SkillCredentials,
  type WorkerFork,
} from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import { effectiveProfile, gatedKivo, openProviders, type Providers } from '../models/service.js';
import { noOntology, type WorkspaceOntology } from '../ontology/service.js';
import { MapSearch, OutputReports, OutputStore, reportModel } from '../outputs/service.js';
import type { SettingsStore } from '../settings/service.js';
import { Skills } from '../skills/service.js';
import type { StatusFacts } from './operations.js';
import { type Listed, quiet, Roster } from './roster.js';
import { cannotStartWithout } from './start-error.js';

/** Everybody whom the handlers, the gates and the ladder for running agents can ask. None of them can be missing. */
interface Members extends Omit<Providers, 'credential' | 'credentials'> {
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
  readonly icons: AgentIcons;
  readonly memory: AgentMemory;
  /** The prompt examples that agents offer, and their use. */
  readonly guidance: AgentGuidance;
  /** The agents' conversations. */
  readonly sessions: AgentSessions;
  /** The executions since the start. */
  readonly runtime: AgentRuntime;
  /** What executions have left behind, those of earlier starts included. */
  readonly records: ExecutionRecords;
  /** What executions have shown, and what became of it. */
  readonly results: SessionResults;
  /** What they have left behind, page by page. */
  readonly inspection: ExecutionInspection;
  readonly pricing: ExecutionPricing;
  /** The user's accounts at outside services, without their data. */
  readonly connections: Connections;
  /** The data of these accounts, and the user's approval to show it to a model. */
  readonly accounts: ConnectedAccounts;
  readonly vopra: VopraAdapter;
  /** What agents and the user publish, and whose data went into it. */
  readonly outputs: OutputStore;
  /** Undefined when the host runs without windows. */
  readonly outputDesktop: Shell['outputs'] | undefined;
  /** Converts published files into HTML and PDF reports. Undefined when the host runs without windows. */
  readonly reports: OutputReports | undefined;
  /** Looks up public addresses. */
  readonly maps: MapSearch;
  readonly ontology: WorkspaceOntology;
  readonly schedules: AgentSchedules;
  /** The skills that the user keeps for all agents. */
  readonly library: SkillLibrary;
  /** All that the user has given to every agent: these skills, their credentials, and packages. */
  readonly skills: Skills;
  readonly skillCredentials: SkillCredentials;
  /** The packages that the user has installed for the agent runtime. */
  readonly plugins: PiPlugins;
  /** What each agent has proved able to do. */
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
}

/** Opens one service after the other: each gets what it needs of those above it, and ends before them. */
export async function openServices(
  directory: string,
  parts: Disposal,
  { store, shell, version, fork }: Ground,
): Promise<Services> {
  const roster = new Roster(parts);
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;
  const publishAgentState = (event: AgentStateEvent) => shell.agentStateChanged(event);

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
  const startWorker = await openWorkers(directory, environment, fork);
  const runtime = roster.add(
    'executions',
    openRuntime({ store, records, outputs, previews: results, publish, fork: startWorker }),
    { close: closeRuntime, isBusy: (runtime) => runtime.isBusy() },
  );
  const profile = () => effectiveProfile(store.get());
  const cacheFolder = join(directory, 'pricing-cache');
  const verify = runtimePriceVerifier(startWorker);
  const pricing = roster.add('price checks', new ExecutionPricing({ agents, records, verify, profile, cacheFolder }), {
    close: (pricing) => pricing.close(),
    isBusy: null,
  });
  const outputDesktop = shell.service && shell.outputs;
  const reports =
    outputDesktop &&
    new OutputReports(directory, { outputs, desktop: outputDesktop.reports, model: reportModel(runtime) });

  const isBusy = (agentId: string) => marks.deleting.has(agentId) || runtime.isBusy(agentId);

  const connections = quiet(noConnections);
  const secrets = new ConnectorSecrets(join(directory, 'connector-secrets'), shell.system.secrets);
  const skills = roster.add('skills', new Skills(directory, secrets), {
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

  return {
    store: quiet(store),
    status: { version, platform: process.platform, arch: process.arch, runtime: 'pi-sdk' },
    runtimeVersion: PI_VERSION,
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
    icons: quiet(icons),
    configurations: quiet(new AgentConfigurations({ agents, connections, library, plugins, icons })),
    memory: quiet(new AgentMemory(agents)),
    guidance: quiet(
      new AgentGuidance(
        agents,
        gatedKivo(providers.kivo, () => store.get().kivo.promptCategories),
      ),
    ),
    sessions: quiet(new AgentSessions(agents, records, isBusy)),
    runtime,
    records,
    results,
    inspection: quiet(new ExecutionInspection(agents, records)),
    pricing,
    connections,
    library,
    plugins,
    accounts: quiet(noAccounts),
    vopra: quiet(noVopra),
    outputs,
    outputDesktop: quiet(outputDesktop),
    reports: roster.add('report conversions', reports, {
      close: (reports) => reports?.stop(),
      isBusy: (reports) => reports?.isBusy ?? false,
    }),
    maps: quiet(new MapSearch()),
    ontology: quiet(noOntology),
    schedules: quiet(noSchedules),
    skills,
    skillCredentials: skills,
    capabilities: quiet(noCapabilities),
  };
}
