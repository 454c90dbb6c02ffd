import { readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { writeModelsFile } from '../../../tests/kit/scripted-provider-models.js';
import { defaultModelProfiles } from '../../contracts/models/provider.js';
import { piPaths } from '../../contracts/paths.js';
import { openTestHost } from '../../host/host.fixture.js';

let host: Awaited<ReturnType<typeof openTestHost>>;
let ask: typeof host.ask;
let folder: string;

beforeEach(async () => {
  await open();
});
afterEach(() => vi.restoreAllMocks());

/** Without any key, and with the profiles of a new application. */
async function open(prepare?: (folder: string) => Promise<unknown>): Promise<void> {
  host = await openTestHost({ key: '', prepare });
  ({ ask, directory: folder } = host);
  await host.data('settings.update', { modelProfiles: defaultModelProfiles });
}

/** The worker of that number, once it has something to do. */
const workerAt = (index: number) =>
  vi.waitFor(() => {
    const worker = host.workers[index];
    if (!worker?.started.length) throw new Error(`Worker ${index} was not started.`);
    return worker;
  }, 10_000);
const saveKey = () => ask('provider.key.save', { provider: 'openai', apiKey: ' sk-secret ' });
const lab = { provider: 'openai', model: 'lab', thinkingLevel: 'high' };
const refused = (code: string, invalidParameters: string[] = []) => ({ ok: false, error: { code, invalidParameters } });

test('a saved key makes its profiles ready, and shows nowhere', async () => {
  expect(await ask('provider.status')).toMatchObject({
    data: {
      ready: false,
      tiers: [{ tier: 'high' }, { tier: 'medium', credentialPresent: false, modelKnown: true }, { tier: 'low' }],
      keyStorage: { path: join(folder, 'provider-keys.enc'), error: null },
      lastExecution: null,
    },
  });
  await ask('provider.configure', { tier: 'low', ...lab, setDefault: true });
  const saved = await saveKey();
  expect(saved).toMatchObject({
    data: {
      ready: true,
      defaultTier: 'low',
      tiers: [{ ready: false }, { ready: false }, { profile: lab, ready: true }],
    },
  });
  expect(JSON.stringify(saved)).not.toContain('sk-secret');
  for (const name of ['provider-keys.enc', 'settings.json']) {
    expect((await readFile(join(folder, name))).includes('sk-secret')).toBe(false);
  }
});

test('without secret storage the refusal tells where else a key can stand', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  host.desktop.secrets.usable = false;
  const reply = await saveKey();
  const message = `Secure storage is unavailable. Set OPENAI_API_KEY in the environment or in the data folder's ".env", then restart.`;
  expect(reply).toMatchObject({ error: { code: 'SAVE_FAILED', message } });
  expect(await readdir(folder)).not.toContain('provider-keys.enc');
  expect(errors).toHaveBeenCalledOnce();
});

test('changes of several profiles at once all stay, and a model that is not offered changes nothing', async () => {
  const changes = [{ tier: 'high', ...lab }, { tier: 'low', ...lab, model: 'lab-2' }, { thinkingLevel: 'max' }];
  await Promise.all(changes.map((change) => ask('provider.configure', change)));
  const { high, medium, low } = JSON.parse(await readFile(join(folder, 'settings.json'), 'utf8')).modelProfiles;
  expect([high, medium.thinkingLevel, low.model]).toEqual([lab, 'max', 'lab-2']);

  const unknown = { tier: 'high', model: 'lab-3' };
  expect(await ask('provider.configure', unknown)).toMatchObject(refused('MODEL_UNAVAILABLE', ['model']));
  const elsewhere = { tier: 'high', provider: 'xai' };
  expect(await ask('provider.configure', elsewhere)).toMatchObject(refused('MODEL_UNAVAILABLE', ['provider']));
  expect(await ask('provider.status')).toMatchObject({ data: { tiers: [{ profile: lab }, {}, {}] } });
});

test('an unreadable catalogue refuses to list and says why, and lets everything else go on', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await open((folder) => writeFile(piPaths(folder).modelsPath, '{'));
  await saveKey();
  const answer = await ask('provider.models');
  expect(answer).toMatchObject(refused('MODEL_CATALOG_UNAVAILABLE'));
  expect(JSON.stringify(answer)).toContain('models.json is damaged');
  expect(await ask('provider.configure', { ...lab, model: 'lab-3' })).toMatchObject({
    data: { ready: true, tiers: [{}, { modelKnown: null }, {}] },
  });
});

test('the list of models is read again when the sign-in has changed', async () => {
  const listed = async () => (await host.data('provider.models', { provider: 'openai', query: 'lab' })).models;
  expect(await listed()).toEqual(['lab', 'lab-2']);
  await writeModelsFile(piPaths(folder).agentDir, 'https://models.test/v1', [{ id: 'lab-new' }]);
  await host.data('provider.auth.logout');
  expect(await listed()).toEqual(['lab-new']);
});

test('a page of models goes on with its own cursor only', async () => {
  await ask('provider.configure', lab);
  const first = await ask('provider.models', { query: 'lab', limit: 1 });
  expect(first).toMatchObject({ data: { provider: 'openai', models: ['lab'], complete: false, total: 2 } });
  const { nextCursor: cursor } = (first as { data: { nextCursor: string } }).data;
  expect(await ask('provider.models', { query: 'lab', cursor })).toMatchObject({ data: { models: ['lab-2'] } });
  expect(await ask('provider.models', { cursor })).toMatchObject(refused('INVALID_REQUEST', ['cursor']));
});

test('a check sends one small request with the profile, or with another pair that it does not save', async () => {
  const pair = { provider: 'openai', model: 'lab' };
  expect(await ask('provider.check', pair)).toMatchObject(refused('PROVIDER_CREDENTIAL_MISSING', ['provider']));
  await saveKey();
  expect(await ask('provider.check', { ...pair, model: 'lab-3' })).toMatchObject(
    refused('MODEL_UNAVAILABLE', ['model']),
  );

  const checked = ask('provider.check', pair);
  const worker = await workerAt(0);
  expect(worker.started[0]).toMatchObject({
    target: { id: 'provider-check-medium' },
    prompt: 'Reply with exactly: Connection successful',
    profile: { ...pair, tier: 'medium', thinkingLevel: 'off' },
  });
  worker.say({ type: 'text', delta: 'x'.repeat(300) });
  worker.say({ type: 'completed' });
  expect(await checked).toMatchObject({
    data: { ...pair, tier: 'medium', thinkingLevel: 'off', outcome: 'succeeded', reply: 'x'.repeat(200) },
  });
  expect(worker.isKilled).toBe(true);

  const rejected = ask('provider.check', pair);
  (await workerAt(1)).say({ type: 'failed', kind: 'credential-rejected', detail: 'No such key.' });
  const reply = await rejected;
  expect(reply).toMatchObject(refused('PROVIDER_CREDENTIAL_REJECTED'));
  expect(JSON.stringify(reply)).toContain('No such key.');
  expect(await ask('provider.status')).toMatchObject({
    data: {
      lastExecution: { status: 'failed', failureCode: 'PROVIDER_CREDENTIAL_REJECTED' },
      tiers: [{}, { ready: false }, {}],
    },
  });
});

test('the prompt cache and the sign-in answer with what there is', async () => {
  expect(await ask('provider.cache')).toMatchObject({
    data: { targetId: 'dar-idovad', configured: { retention: 'short' }, runtime: null },
  });
  expect(await ask('provider.auth.status')).toMatchObject({ data: { state: 'idle', signedIn: false } });
  const [loginId, promptId] = [crypto.randomUUID(), crypto.randomUUID()];
  expect(await ask('provider.auth.submit', { loginId, promptId, value: 'x' })).toMatchObject(
    refused('INVALID_REQUEST', ['loginId', 'promptId']),
  );
  expect(await ask('provider.auth.cancel', { loginId })).toMatchObject(refused('INVALID_REQUEST', ['loginId']));
  expect(await ask('provider.auth.logout')).toMatchObject({
    data: { message: expect.stringMatching(/^Signed out\./) },
  });
});
