import { type Conversing, openAgents, openConversations, type Staff } from '../agents/service.js';
import {
  type Connecting,
  type Disclosing,
  type OutsideAdapters,
  openConnections,
  openDisclosure,
} from '../connections/service.js';
import type { AgentStateEvent } from '../contracts/agents/agent-state-event.js';
import type { Families } from '../contracts/families.js';
import type { DesktopService, Face } from '../desktop/service.js';
import {
  type Authorities,
  type Executing,
  type OperationRequest,
  openExecutions,
  type SkillCredentials,
  type WorkerTerms,
} from '../executions/service.js';
import { type Improving, type OpenCopy, openImprovement } from '../improvement/service.js';
import type { Ground, Opened } from '../kernel/roster.js';
import type { Providers } from '../models/service.js';
import { type Observing, openNetwork } from '../network/service.js';
import { type Knowing, openOntology } from '../ontology/service.js';
import { openOutputs, openReports, type Publishing, type Reporting } from '../outputs/service.js';
import type { SecretStorage } from '../platform/desktop.js';
import { type Ask, openSchedules, type ScheduleServices, type Scheduling } from '../schedules/service.js';
import type { SettingsStore } from '../settings/service.js';
import { type Equipment, openSkills } from '../skills/service.js';
import { openTraces, type Tracing } from '../traces/service.js';
import type { StatusFacts } from './operations.js';
import { reviewServices } from './review-services.js';
import { cannotStartWithout } from './start-error.js';

/** Everybody whom the handlers, the gates and the rules for running agents can ask. None of them can be missing. */
export interface Services
  extends Opened<Connecting>,
    Opened<Tracing>,
    Opened<Disclosing>,
    Opened<Knowing>,
    Opened<Providers>,
    Opened<Equipment>,
    Opened<Staff>,
    Opened<Conversing>,
    Opened<Publishing>,
    Opened<Reporting>,
    Opened<Executing>,
    Opened<Scheduling>,
    Opened<Improving>,
    Opened<Observing> {
  /** The settings, as they were saved last. */
  readonly store: SettingsStore;
  /** Undefined when the host runs without windows. */
  readonly desktop: DesktopService | undefined;
  /** Undefined when the host runs without windows. */
  readonly outputDesktop: Face['outputs'] | undefined;
  readonly skillCredentials: SkillCredentials;
  readonly status: StatusFacts;
  readonly workspaceDirectory: () => string | null;
  readonly isWorkspaceBusy: () => boolean;
  readonly publishAgentState: (event: AgentStateEvent) => void;
  readonly policy: Given['policy'];
}

/** What an application has from outside, and therefore never closes. */
export interface Given {
  readonly version: string;
  readonly store: SettingsStore;
  readonly providers: Opened<Providers>;
  /** What the user sees of the application. */
  readonly face: Face;
  /** Keeps the keys of accounts. */
  readonly secrets: SecretStorage;
  /** What serves accounts from outside the application; without it, what this computer has. */
  readonly outside: OutsideAdapters | undefined;
  readonly workers: WorkerTerms;
  /** Opens the application once more, for trials. */
  readonly openCopy: OpenCopy;
  /** The families that the application does not answer. */
  readonly without: readonly (keyof Families)[];
  /** Throws for what running agents must not do beyond what holds for all. */
  readonly policy: (request: OperationRequest) => void;
}

/** Whom services ask that are opened before those who answer. Nobody asks before all are open. */
export interface Later {
  readonly ask: Ask;
  readonly authorities: Authorities;
}

/** Opens one service after the other: each gets what it needs of those above it, and ends before them. */
export async function openServices(ground: Ground, given: Given, { ask, authorities }: Later): Promise<Services> {
  const { store, providers, face, version } = given;
  const workspaceDirectory = () => store.get().workspaceDirectory ?? null;
  const publishAgentState = (event: AgentStateEvent) => face.agentStateChanged(event);

  const connecting = await openConnections(ground, given.secrets, given.outside).catch(cannotStartWithout('settings'));
  await connecting.google?.signIns.load().catch(cannotStartWithout('signIns'));
  const knowing = openOntology(ground, { store, ...providers });
  const equipped = {
    store,
    ...providers,
    ...connecting,
    ...openTraces(ground, { store, ...connecting }),
    ...knowing,
    ...openSkills(ground, connecting.connectorSecrets),
  };
  const changed = (agentId: string) =>
    publishAgentState({ workspaceDirectory: workspaceDirectory(), agentId, kind: 'changed' });
  const staff = await openAgents(ground, { ...equipped, changed }).catch(cannotStartWithout('agents'));
  const staffed = { ...equipped, ...staff, ...openOutputs(ground, equipped) };
  const executing = await openExecutions(ground, {
    ...staffed,
    workers: given.workers,
    authorities,
    publish: (event) => face.executionEvent(event),
    isUserThere: () => !given.workers.fork && (face.service?.isShown ?? false),
  });
  const working = { ...staffed, ...executing, ...openConversations(ground, { ...staffed, ...executing }) };
  const disclosing = openDisclosure({ ...connecting, ...reviewServices({ ...working, workspaceDirectory }) });
  const outputDesktop = face.service && face.outputs;
  const onRunEnded: ScheduleServices['onRunEnded'] = (run) => face.service?.notices.hearRun(run);

  return {
    ...working,
    ...openReports(ground, { ...working, desktop: outputDesktop?.reports }),
    ...openSchedules(ground, { ...working, ask, onRunBegun: changed, onRunEnded }),
    ...openNetwork(ground, working),
    ...openImprovement(ground, { ...working, ...disclosing, version, openCopy: given.openCopy }),
    ...disclosing,
    skillCredentials: working.skills,
    status: { version, platform: process.platform, arch: process.arch, runtime: 'pi-sdk' },
    desktop: face.service, // it ends with the windows
    outputDesktop,
    workspaceDirectory,
    publishAgentState,
    isWorkspaceBusy: () => ground.roster.holdsWorkspace(),
    policy: given.policy,
  };
}
