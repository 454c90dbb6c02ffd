import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { AgentStore } from '../agents/agent-store.js';
import type { ExecutionEvent } from '../contracts/executions/execution-event.js';
import { piPaths } from '../contracts/paths.js';
import { AgentRuntime } from '../executions/agent-runtime.js';
import { ExecutionRecords } from '../executions/execution-records.js';
import { createPiWorkerFork } from '../executions/worker-fork.js';
import { programFile } from '../kernel/program-file.js';
import type { CredentialEnvironment } from '../models/provider-credentials.js';
import type { SettingsStore } from '../settings/settings-store.js';

export interface RuntimeParts {
  readonly store: SettingsStore;
  readonly agents: AgentStore;
  /** The keys of model providers. Workers get those that are there when they start. */
  readonly credentials: CredentialEnvironment;
  readonly publish: (event: ExecutionEvent) => void;
}

/** Makes ready what executions run with. */
export async function openRuntime(directory: string, { store, agents, credentials, publish }: RuntimeParts) {
  const { agentDir, workspace } = piPaths(directory);
  for (const folder of [agentDir, workspace]) await mkdir(folder, { recursive: true, mode: 0o700 });
  const entry = fileURLToPath(programFile('worker.js', import.meta.url));
  const fixedLimit = Number(process.env.RURAVO_EXECUTION_TIMEOUT_MS) || undefined;
  const savedLimit = () => {
    const { executionTimeoutSeconds: seconds } = store.get();
    return seconds === null ? null : seconds * 1_000;
  };
  return new AgentRuntime({
    fork: createPiWorkerFork({ entry, agentDir, workspace, credentials }),
    records: new ExecutionRecords({ agents, credentials }),
    workspaceDirectory: () => store.workspace(),
    outputDirectory: () => store.get().outputDirectory || join(store.workspace(), 'output'),
    timeoutMs: () => fixedLimit ?? savedLimit(),
    publish,
  });
}

const STOP_MS = 2_000;

/** Ends all executions, and the workers with or without them. What did not stop in time counts as interrupted. */
export async function closeRuntime(runtime: AgentRuntime): Promise<void> {
  await Promise.race([runtime.stopAll(), wait(STOP_MS)]);
  runtime.dispose();
}
