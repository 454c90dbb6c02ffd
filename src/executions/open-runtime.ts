import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { piPaths } from '../contracts/paths.js';
import { programFile } from '../kernel/program-file.js';
import type { CredentialEnvironment, PiRuntimeUpdates } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';
import { AgentRuntime, type AgentRuntimeOptions } from './agent-runtime.js';
import type { ExecutionRecords } from './execution-records.js';
import { createPiWorkerFork, type WorkerForkOptions } from './worker-fork.js';
import type { WorkerHandle } from './worker-handle.js';

/** Gives a function that starts one worker at each call. */
export type WorkerFork = (options: WorkerForkOptions) => () => WorkerHandle;

/** Makes ready what workers run with. Gives the function that starts one, with the keys of that moment. */
export async function openWorkers(
  directory: string,
  credentials: CredentialEnvironment,
  runtime: Pick<PiRuntimeUpdates, 'executionRoot' | 'executionVersion'>,
  fork: WorkerFork = createPiWorkerFork,
): Promise<() => WorkerHandle> {
  const { agentDir, workspace } = piPaths(directory);
  for (const folder of [agentDir, workspace]) await mkdir(folder, { recursive: true, mode: 0o700 });
  const entry = fileURLToPath(programFile('worker.js', import.meta.url));
  const versions = { runtimeRoot: runtime.executionRoot(), runtimeVersion: runtime.executionVersion() };
  return fork({ entry, agentDir, workspace, credentials, ...versions });
}

export interface RuntimeParts
  extends Required<Pick<AgentRuntimeOptions, 'fork' | 'expectFork' | 'outputs' | 'previews' | 'publish'>> {
  readonly store: SettingsStore;
  readonly records: ExecutionRecords;
}

export function openRuntime({ store, ...parts }: RuntimeParts): AgentRuntime {
  const fixedLimit = Number(process.env.RURAVO_EXECUTION_TIMEOUT_MS) || undefined;
  const savedLimit = () => {
    const { executionTimeoutSeconds: seconds } = store.get();
    return seconds === null ? null : seconds * 1_000;
  };
  return new AgentRuntime({
    ...parts,
    workspaceDirectory: () => store.workspace(),
    outputDirectory: () => store.get().outputDirectory || join(store.workspace(), 'output'),
    timeoutMs: () => fixedLimit ?? savedLimit(),
  });
}

const STOP_MS = 2_000;

/** Ends all executions, and the workers with or without them. What did not stop in time counts as interrupted. */
export async function closeRuntime(runtime: AgentRuntime): Promise<void> {
  await Promise.race([runtime.stopAll(), wait(STOP_MS)]);
  runtime.dispose();
}
