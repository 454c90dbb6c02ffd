import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { collectGarbage } from '../../tests/kit/garbage.js';
import { writeModelsFile } from '../../tests/kit/scripted-provider-models.js';
import { TestSecretStorage } from '../../tests/kit/secret-storage.js';
import { Refusal } from '../contracts/operation.js';
import { piPaths } from '../contracts/paths.js';
import { scriptedWorkers } from '../executions/scripted-worker.fixture.js';
import { Disposal } from '../kernel/disposal.js';
import { Roster } from '../kernel/roster.js';
import { openProviders } from '../models/service.js';
import { SettingsStore } from '../settings/service.js';
import { openOperations } from './composition.js';
import { openCopy } from './open-copy.js';

/** The application of a user, and what its copies get of it. */
async function openOriginal() {
  const directory = await mkdtemp(join(tmpdir(), 'original-'));
  vi.stubEnv('OPENAI_API_KEY', 'sk-test-0123456789');
  await writeModelsFile(piPaths(directory).agentDir, 'https://models.test/v1', [{ id: 'lab' }]);
  const parts = new Disposal();
  const ground = { directory, roster: new Roster(parts) };
  const store = new SettingsStore(join(directory, 'settings.json'));
  await store.load();
  const secrets = new TestSecretStorage();
  const { workers, fork } = scriptedWorkers();
  const face = { service: undefined, outputs: undefined, executionEvent: vi.fn(), agentStateChanged: vi.fn() };
  const given = {
    ...{ version: '1.0.0', store, face, secrets, outside: {}, without: [], policy: () => {} },
    providers: await openProviders(ground, { secrets, openWebPage: async () => {} }),
    workers: { fork: () => fork },
  };
  const { invoke } = await openOperations(ground, { ...given, openCopy: (terms) => openCopy(given, terms) });
  onTestFinished(async () => {
    expect(await parts.close(5_000)).toEqual([]);
    vi.unstubAllEnvs();
    await rm(directory, { recursive: true });
  });
  const ask = async (operation: string, input: object = {}) => (await invoke({ operation, input })).envelope;
  return { directory, given, face, workers, ask };
}

const profile = { provider: 'openai', model: 'lab', thinkingLevel: 'off' };
const modelProfiles = { high: profile, medium: profile, low: profile };
const isolated = (directory: string) => ({ directory, timeoutMs: 90_000, policy: () => {} });

test('a copy of the application does real work, and the original learns nothing of it', async () => {
  const { directory, given, face, workers, ask } = await openOriginal();
  const before = [await ask('settings.get'), await ask('agents.list')];
  const policy = vi.fn(() => {
    throw new Refusal('INVALID_REQUEST', 'Not here.');
  });
  const copy = await openCopy(given, { ...isolated(join(directory, 'copy')), policy });
  expect(await copy.ask('settings.update', { workspaceName: 'Elsewhere', modelProfiles })).toMatchObject({ ok: true });
  const target = { id: 'dar-idovad', name: 'Ask', kind: 'ask' };
  expect(await copy.ask('execution.start', { target, prompt: 'Go.', intent: 'activation' })).toMatchObject({
    ok: true,
  });
  const [worker] = workers;
  await vi.waitFor(() => expect(worker?.started).toHaveLength(1));
  worker?.say({ type: 'operation_request', callId: '1', request: { operation: 'settings.get', input: {} } });
  await vi.waitFor(() =>
    expect(worker?.heard.at(-1)).toMatchObject({ result: { error: { code: 'INVALID_REQUEST' } } }),
  );
  expect(await copy.ask('connections.list', {})).toMatchObject({ error: { code: 'RUNTIME_UNAVAILABLE' } });

  worker?.exit();
  await copy.close();
  expect([await ask('settings.get'), await ask('agents.list')]).toEqual(before);
  expect(face.executionEvent).not.toHaveBeenCalled();
  expect(face.agentStateChanged).not.toHaveBeenCalled();
  expect(await ask('provider.auth.status')).toMatchObject({ ok: true });
});

test('copies that were worked with leave nothing in memory', async () => {
  const { directory, given, workers } = await openOriginal();
  const target = { id: 'dar-idovad', name: 'Ask', kind: 'ask' };
  const tryOut = async (number: number) => {
    const copy = await openCopy(given, isolated(join(directory, `copy-${number}`)));
    const workspaceDirectory = join(directory, `workspace-${number}`);
    await mkdir(workspaceDirectory);
    const work = [
      await copy.ask('settings.update', { workspaceDirectory, modelProfiles }),
      await copy.ask('ontology.upsert', { entities: [{ id: 'device:a', kind: 'device', name: 'A' }] }),
      await copy.ask('execution.start', { target, prompt: 'Go.', intent: 'conversation' }),
      await copy.ask('agents.improvements.list', { agentId: target.id }),
    ];
    expect(work.filter(({ ok }) => !ok)).toEqual([]);
    const worker = workers.pop();
    await vi.waitFor(() => expect(worker?.started).toHaveLength(1));
    worker?.say({ type: 'text', delta: 'x'.repeat(100_000) });
    worker?.say({ type: 'completed' });
    worker?.exit();
    await copy.close();
  };
  const used = () => {
    collectGarbage();
    return process.memoryUsage().heapUsed;
  };
  for (let number = 0; number < 5; number++) await tryOut(number);
  const before = used();
  for (let number = 5; number < 20; number++) await tryOut(number);
  expect(used() - before).toBeLessThan(2 * 2 ** 20);
});
