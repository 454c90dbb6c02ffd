import { mkdtemp, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { writeModelsFile } from '../../tests/kit/scripted-provider-models.js';
import type { OutsideAdapters } from '../connections/service.js';
import type { AgentRequestContext } from '../contracts/call.js';
import type { OperationId } from '../contracts/catalogue.js';
import type { Envelope } from '../contracts/failure.js';
import { type ModelProfileSchema, providerSources } from '../contracts/models/provider.js';
import { piPaths } from '../contracts/paths.js';
import { FakeDesktop } from '../desktop/desktop.fixture.js';
import { type ScriptedWorker, scriptedWorkers } from '../executions/scripted-worker.fixture.js';
import type { WorkerFork } from '../executions/service.js';
import { Disposal } from '../kernel/disposal.js';
import { start } from './start.js';

/** The key that the host has of the one provider whose models it knows. */
export const providerKey = 'sk-test-0123456789';
export const profile: ModelProfileSchema = { provider: 'openai', model: 'lab', thinkingLevel: 'off' };

interface Options {
  /** A folder that was open before; without it, a new one. */
  readonly folder?: string;
  /** The key in the environment. */
  readonly key?: string;
  /** Starts other workers than scripted ones. */
  readonly fork?: WorkerFork;
  /** What serves accounts from outside the application. */
  readonly outside?: OutsideAdapters;
  /** Changes the folder before it is opened. */
  readonly prepare?: (directory: string) => Promise<unknown>;
}

interface Asking {
  readonly idempotencyKey?: string;
  /** The run for which an agent asks. */
  readonly agent?: AgentRequestContext;
}

/**
 * The whole application over a real data folder, in this process: its desktop is in memory, and its workers do what the
 * test says. A folder can be opened again after `close`.
 */
export async function openTestHost(options: Options = {}) {
  const scripted = scriptedWorkers();
  const { folder, key = providerKey, fork = () => scripted.fork, outside = {}, prepare } = options;
  const directory = folder ?? (await realpath(await mkdtemp(join(tmpdir(), 'host-'))));
  for (const { reference } of providerSources) vi.stubEnv(reference, reference === 'OPENAI_API_KEY' ? key : '');
  if (!folder)
    await writeModelsFile(piPaths(directory).agentDir, 'https://models.test/v1', [{ id: 'lab' }, { id: 'lab-2' }]);
  await prepare?.(directory);

  const parts = new Disposal();
  let desktop: FakeDesktop | undefined;
  const openDesktop = ({ host }: { host: ConstructorParameters<typeof FakeDesktop>[0] }) => {
    desktop = new FakeDesktop(host);
    return desktop;
  };
  const invoke = await start(directory, parts, { openDesktop, fork, outside });
  if (!desktop) throw new Error('The host has opened no desktop.');
  const close = async ({ workers = 'gone' }: { workers?: 'gone' | 'asked' } = {}) => {
    if (workers === 'gone') for (const worker of scripted.workers) worker.exit(); // nobody has to wait for them
    const left = await parts.close(5_000);
    if (left.length > 0) throw new AggregateError(left);
  };
  onTestFinished(async () => {
    await close();
    vi.unstubAllEnvs();
    if (!folder) await rm(directory, { recursive: true });
  });

  const ask = async (operation: OperationId, input?: unknown, { idempotencyKey, agent }: Asking = {}) =>
    (await invoke({ operation, input, idempotencyKey }, undefined, agent)).envelope;
  const data = async (...request: Parameters<typeof ask>) => {
    const envelope: Envelope = await ask(...request);
    if (!envelope.ok) throw new Error(envelope.error.message);
    // biome-ignore lint/suspicious/noExplicitAny: tests name the fields that they look at
    return envelope.data as any;
  };
  const useProfile = (used: ModelProfileSchema) =>
    data('settings.update', { modelProfiles: { high: used, medium: used, low: used } });
  if (!folder) await useProfile(profile);
  return {
    ...scripted,
    directory,
    desktop,
    close,
    ask,
    /** The data of a request that must succeed. */
    data,
    /** Every run has this profile from now on, whether or not it can work. */
    useProfile,
    /** Gives the id of a new agent of the user. */
    createAgent: async (configuration: { name: string } & Record<string, unknown>): Promise<string> =>
      (await data('agents.create', configuration, { idempotencyKey: configuration.name.toLowerCase() })).id,
    /** The worker of the latest execution, once it has been told what to do. */
    async started(count = 1): Promise<ScriptedWorker> {
      await vi.waitFor(() => {
        if (scripted.workers.flatMap((worker) => worker.started).length < count) throw new Error('Not yet.');
      });
      return scripted.worker();
    },
  };
}
