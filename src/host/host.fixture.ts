import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { AgentStore } from '../agents/agent-store.js';
import type { OperationId } from '../contracts/catalogue.js';
import type { Envelope } from '../contracts/failure.js';
import { ExecutionRecords } from '../executions/execution-records.js';
import { type ScriptedWorker, scriptedRuntime } from '../executions/scripted-worker.fixture.js';
import type { ModelCatalog } from '../models/model-catalog.js';
import { SettingsStore } from '../settings/settings-store.js';
import { createOperations } from './composition.js';

/** The operations over a real data folder, with workers that do what the test says. A folder can be opened again. */
export async function openTestHost(folder?: string) {
  const directory = folder ?? (await mkdtemp(join(tmpdir(), 'host-')));
  const store = new SettingsStore(join(directory, 'settings.json'));
  await store.load();
  const agents = new AgentStore(() => store.workspace());
  if (!folder) await agents.bootstrap();
  const scripted = scriptedRuntime({
    records: new ExecutionRecords({ agents }),
    workspaceDirectory: () => store.workspace(),
    outputDirectory: () => join(store.workspace(), 'output'),
  });
  const models = { credential: true, known: true as boolean | null };
  const entry = { provider: 'openrouter', name: '', source: 'environment', reference: '' } as const;
  const { invoke } = createOperations({
    store,
    status: { version: '1', platform: 'linux', arch: 'x64', runtime: 'pi-sdk' },
    agents,
    credentials: async () => [],
    credential: async () => ({ ...entry, present: models.credential }),
    catalog: { has: async () => models.known } as Partial<ModelCatalog> as ModelCatalog,
    runtime: scripted.runtime,
    runtimeVersion: '1.4.0',
  });
  onTestFinished(async () => {
    scripted.runtime.dispose();
    await agents.settled();
    if (!folder) await rm(directory, { recursive: true });
  });

  const ask = async (operation: OperationId, input?: unknown): Promise<Envelope> =>
    (await invoke({ operation, input })).envelope;
  return {
    ...scripted,
    directory,
    models,
    agents,
    ask,
    /** The data of a request that must succeed. */
    // biome-ignore lint/suspicious/noExplicitAny: tests name the fields that they look at
    async data(operation: OperationId, input?: unknown): Promise<any> {
      const envelope = await ask(operation, input);
      if (!envelope.ok) throw new Error(envelope.error.message);
      return envelope.data;
    },
    /** The worker of the latest execution, once it has been told what to do. */
    async started(count = 1): Promise<ScriptedWorker> {
      await vi.waitFor(() => {
        if (scripted.workers.flatMap((worker) => worker.started).length < count) throw new Error('Not yet.');
      });
      return scripted.worker();
    },
  };
}
