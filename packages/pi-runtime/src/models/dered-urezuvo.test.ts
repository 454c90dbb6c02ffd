/*
 * Tests which models are offered and which key is used, with the files in a fresh folder for each
 * test. `create` reads `models.json` and the stored catalogues there, while `getAuth` looks at
 * `auth.json` when it is called. The last test fetches a catalogue from a scripted local provider
 * and checks that a second instance finds it on disk.
 */
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startScriptedProvider } from '../../../../tests/kit/scripted-provider.js';
import { writeModelsFile } from '../../../../tests/kit/scripted-provider-models.js';
import { DeredUrezuvo } from './dered-urezuvo.js';
import { PROVIDERS } from './provider-list.js';

let folder: string;
/**
 * Looks up `folder` at each call, because `beforeEach` changes it for every test.
 */
const path = (name: string) => join(folder, name);
const create = () => DeredUrezuvo.create({ authPath: path('auth.json'), modelsPath: path('models.json') });

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pi-models-'));
  // Keys set on the machine that runs the tests would win over `auth.json`, so their variables are
  // stubbed.
  for (const { keyVariable } of PROVIDERS) if (keyVariable) vi.stubEnv(keyVariable, '');
});
afterEach(async () => {
  vi.unstubAllEnvs();
  await rm(folder, { recursive: true });
});

test('knows models of every provider without files and without network', async () => {
  const models = await create();
  for (const { id, baseUrl } of PROVIDERS) {
    const offered = models.getModels(id);
    expect(offered.length, id).toBeGreaterThan(0);
    for (const model of offered) {
      expect(model).toMatchObject({ provider: id, baseUrl });
      // Visible ASCII characters without spaces, 1 to 120 of them.
      expect(model.id).toMatch(/^[!-~]{1,120}$/);
      expect(Math.min(model.contextWindow, model.maxTokens), model.id).toBeGreaterThan(1000);
    }
    // A set drops duplicates, so equal sizes mean that no id is offered twice.
    expect(new Set(offered.map((model) => model.id)).size).toBe(offered.length);
  }
  expect(models.getModel('openrouter', 'anthropic/claude-haiku-4.5')).toMatchObject({
    api: 'openai-completions',
    input: ['text', 'image'],
    reasoning: true,
    contextWindow: 200_000,
    cost: { input: 1, output: 5, cacheRead: 0.1, cacheWrite: 1.25 },
    promptCache: { short: 300, long: 3600 },
  });
  // Guards against a catalogue that marks every model as reasoning.
  expect(models.getModels('openai').some(({ reasoning }) => !reasoning)).toBe(true);
  expect(models.getModel('openai', 'no-such-model')).toBeUndefined();
  // Creating the object and listing models must not write a file.
  expect(await readdir(folder)).toEqual([]);
});

test('models.json moves a provider and adds to its models', async () => {
  // The address ends in a slash and is expected back without it. One entry changes a model that is
  // already known, and the empty one takes the defaults of the helper.
  await writeModelsFile(folder, 'http://127.0.0.1:4010/v1/', [{ id: 'gpt-4.1', contextWindow: 9000 }, {}]);
  const models = await create();
  const baseUrl = 'http://127.0.0.1:4010/v1';
  expect(models.getModel('openai', 'scripted')).toMatchObject({ baseUrl, api: 'openai-completions', name: 'Scripted' });
  expect(models.getModel('openai', 'gpt-4.1')).toMatchObject({ baseUrl, contextWindow: 9000 });
  // `gpt-5` is not in the file, yet it moves to the new address with its provider and keeps what
  // is known about it.
  expect(models.getModel('openai', 'gpt-5')).toMatchObject({ baseUrl, api: 'openai-completions', reasoning: true });
  expect(models.getModel('anthropic', 'claude-haiku-4-5')?.baseUrl).toBe('https://api.anthropic.com/v1');
});

// The cases are JSON that breaks off, an address that is no URL, an unknown field, and a new
// provider without address and API. `create` itself must reject them, before a model is asked for.
test.each([
  ['{"providers": ', /models\.json is damaged/],
  ['{"providers": {"openai": {"baseUrl": "localhost"}}}', /baseUrl/],
  ['{"providers": {"openai": {"model": []}}}', /model/],
  ['{"providers": {"mine": {"models": [{"id": "a"}]}}}', /"baseUrl" and "api" for the provider "mine"/],
])('a wrong models.json says what is wrong: %s', async (text, words) => {
  await writeFile(path('models.json'), text);
  await expect(create()).rejects.toThrow(words);
  expect(await readFile(path('models.json'), 'utf8')).toBe(text);
});

// One instance serves the whole test: `getAuth` looks for the key anew at each call, so every
// change counts at once. The sources are added from weakest to strongest, and each must beat those
// before it.
test('the key of a run wins over the environment, and that over the file', async () => {
  const models = await create();
  expect(await models.getAuth('openai')).toBeUndefined();
  await writeFile(path('auth.json'), JSON.stringify({ openai: { type: 'api_key', key: 'from-file' } }));
  expect(await models.getAuth('openai')).toEqual({ auth: { apiKey: 'from-file' } });
  vi.stubEnv('OPENAI_API_KEY', 'from-environment');
  expect(await models.getAuth('openai')).toEqual({ auth: { apiKey: 'from-environment' } });
  models.setRuntimeApiKey('openai', 'from-run');
  expect(await models.getAuth({ provider: 'openai' })).toEqual({ auth: { apiKey: 'from-run' } });
});

test('a fetched catalogue is kept for the next start', async () => {
  const provider = await startScriptedProvider();
  provider.models = ['gpt-5', 'brand-new'];
  try {
    await writeModelsFile(folder, provider.url, []);
    await writeFile(path('models.json'), JSON.stringify({ providers: { openai: { baseUrl: provider.url } } }));
    const models = await create();
    // `force` skips the age check. Naming the provider turns a missing key into an error; an
    // unnamed one would be passed over silently.
    const refresh = { allowNetwork: true, force: true, providers: ['openai'] };
    // The failure is reported in `errors` under the provider's id, and `refresh` itself does not
    // reject.
    expect((await models.refresh(refresh)).errors.get('openai')?.message).toMatch(/no key/);
    models.setRuntimeApiKey('openai', 'key');
    expect(await models.refresh(refresh)).toEqual({ aborted: false, errors: new Map() });
    expect(models.getModel('openai', 'brand-new')).toMatchObject({ baseUrl: provider.url, api: 'openai-responses' });
    // A new instance does not use the network on creation, so the model must come from the stored
    // catalogue.
    expect((await create()).getModel('openai', 'brand-new')).toBeDefined();
    expect((await stat(path('models-store.json'))).mode & 0o777).toBe(0o600);
  } finally {
    // Closes the provider even when an expectation above fails.
    await provider.close();
  }
});
