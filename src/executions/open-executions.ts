import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { AgentStore } from '../agents/service.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import { piPaths } from '../contracts/paths.js';
import { programFile } from '../kernel/program-file.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import { effectiveProfile, type Providers } from '../models/service.js';
import type { OutputStore } from '../outputs/service.js';
import type { SettingsStore } from '../settings/service.js';
import type { Authorities } from './access/authorities.js';
import { AgentRuntime } from './agent-runtime.js';
import { ExecutionInspection } from './inspection/execution-inspection.js';
import { ExecutionPricing } from './pricing/execution-pricing.js';
import { runtimePriceVerifier } from './pricing/runtime-price-verifier.js';
import { ExecutionRecords } from './records/execution-records.js';
import { SessionResults } from './results/session-results.js';
import { SpareWorker } from './workers/spare-worker.js';
import { createPiWorkerFork, type WorkerForkOptions } from './workers/worker-fork.js';
import type { WorkerHandle } from './workers/worker-handle.js';

/** What agents do, and what is left of it. */
export interface Executing {
  /** The executions since the start. */
  readonly runtime: AgentRuntime;
  /** What executions have left behind, those of earlier starts included. */
  readonly records: ExecutionRecords;
  /** What executions have shown, and what became of it. */
  readonly results: SessionResults;
  /** What executions have left behind, page by page. */
  readonly inspection: ExecutionInspection;
  readonly pricing: ExecutionPricing;
}

/** Gives a function that starts one worker at each call. */
export type WorkerFork = (options: WorkerForkOptions) => () => WorkerHandle;

/** What the agents' workers have from outside. */
export interface WorkerTerms extends Pick<WorkerForkOptions, 'authPath' | 'modelsStorePath'> {
  /** Without a fork, each worker gets a process of its own. */
  readonly fork?: WorkerFork | undefined;
  /** Takes the place of the limit that the user has set. */
  readonly timeoutMs?: number;
}

export interface ExecutionGround {
  readonly store: SettingsStore;
  readonly agents: AgentStore;
  readonly outputs: OutputStore;
  readonly environment: Providers['environment'];
  readonly runtimeUpdates: Providers['runtimeUpdates'];
  readonly workers: WorkerTerms;
  readonly publish: (event: ExecutionEvent) => void;
  /** Whether the user is there, and may ask the next agent any moment. */
  readonly isUserThere: () => boolean;
  readonly authorities: Authorities;
}

export async function openExecutions(
  { directory, roster }: Ground,
  services: ExecutionGround,
): Promise<Opened<Executing>> {
  const { store, agents, outputs, environment: credentials, workers, publish, authorities } = services;
  const isLive = (executionId: string): boolean => runtime.isLive(executionId);
  const records = quiet(new ExecutionRecords({ agents, credentials, isLive }));
  const results = quiet(new SessionResults({ agents, records, outputs, outputPlace: () => store.outputPlace() }));

  const startWorker = await openWorkers(directory, services);
  const profile = () => effectiveProfile(store.get());
  const spare = roster.add('spare worker', new SpareWorker(startWorker, credentials, services.isUserThere, profile), {
    close: (spare) => spare.close(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  const ownRuntime = new AgentRuntime({
    records,
    outputs,
    previews: results,
    publish,
    authorities,
    fork: spare.take,
    expectFork: () => spare.expect(),
    workspaceDirectory: () => store.workspace(),
    outputDirectory: () => store.get().outputDirectory || join(store.workspace(), 'output'),
    timeoutMs: () => workers.timeoutMs ?? timeLimit(store),
  });
  const runtime = roster.add('executions', ownRuntime, {
    close: closeRuntime,
    holdsWorkspace: (runtime) => runtime.isBusy(),
    isAtWork: (runtime) => runtime.isBusy(),
  });

  const cacheFolder = join(directory, 'pricing-cache');
  const verify = runtimePriceVerifier(startWorker);
  const pricing = roster.add('price checks', new ExecutionPricing({ agents, records, verify, profile, cacheFolder }), {
    close: (pricing) => pricing.close(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  return { runtime, records, results, pricing, inspection: quiet(new ExecutionInspection(agents, records)) };
}

/** Makes ready what workers run with. Gives the function that starts one, with the keys of that moment. */
async function openWorkers(
  directory: string,
  { environment: credentials, runtimeUpdates: runtime, workers }: ExecutionGround,
): Promise<() => WorkerHandle> {
  const { fork = createPiWorkerFork, authPath, modelsStorePath } = workers;
  const { agentDir, workspace } = piPaths(directory);
  for (const folder of [agentDir, workspace]) await mkdir(folder, { recursive: true, mode: 0o700 });
  const entry = fileURLToPath(programFile('worker.js', import.meta.url));
  const versions = { runtimeRoot: runtime.executionRoot(), runtimeVersion: runtime.executionVersion() };
  return fork({ entry, agentDir, workspace, credentials, authPath, modelsStorePath, ...versions });
}

function timeLimit(store: SettingsStore): number | null {
  const fixed = Number(process.env.RURAVO_EXECUTION_TIMEOUT_MS);
  if (fixed) return fixed;
  const { executionTimeoutSeconds: seconds } = store.get();
  return seconds === null ? null : seconds * 1_000;
}

const STOP_MS = 2_000;

/** Ends all executions, and the workers with or without them. What did not stop in time counts as interrupted. */
async function closeRuntime(runtime: AgentRuntime): Promise<void> {
  await Promise.race([runtime.stopAll(), wait(STOP_MS)]);
  runtime.dispose();
}
