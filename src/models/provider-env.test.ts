import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { TestSecretStorage } from '../../tests/kit/secret-storage.js';
import { CodedError } from '../kernel/errors.js';
import { credentialEnvironment, providerCredential } from './provider-credentials.js';
import { ProviderEnv } from './provider-env.js';
import { ProviderKeys } from './provider-keys.js';

let folder: string;
let storage: TestSecretStorage;
let log: string;
const path = (name: string) => join(folder, name);

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'provider-keys-'));
  storage = new TestSecretStorage();
  log = '';
  vi.spyOn(console, 'error').mockImplementation((...parts) => {
    log += parts.map((part) => (part instanceof Error ? `${part.stack} ${part.cause}` : part)).join(' ');
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await rm(folder, { recursive: true });
});

/** As the application does it at its start. */
async function start(launch: Record<string, string> = {}) {
  const environment = credentialEnvironment(launch);
  const savedKeys = new ProviderKeys(path('provider-keys.enc'), storage);
  await savedKeys.load();
  const keys = new ProviderEnv(path('.env'), environment, savedKeys);
  await keys.load();
  const login = { provider: 'openai-codex', name: '', source: 'oauth', reference: 'login', present: true } as const;
  const subscription = { presence: async () => login };
  const source = async (provider: string) => {
    const found = await providerCredential({ environment, keyFile: keys, savedKeys, subscription }, provider);
    return [found?.source, found?.reference, found?.present];
  };
  return { environment, keys, source };
}

test('a saved key is encrypted, replaces that of the plain file and leaves every other byte of it', async () => {
  const others = [
    '# Keys of Zo\xeb, 100 \x80\r\n',
    "  export XAI_API_KEY = 'x-1' # mine\r\n",
    "NOTE='\nOPENAI_API_KEY=inside\n'\n",
  ];
  const old = [...others];
  old.splice(1, 0, '\texport OPENAI_API_KEY="sk-\nold" # of last year\r\n');
  await writeFile(path('.env'), `${old.join('')}OPENAI_API_KEY=sk-older`, 'latin1');

  const { environment, keys, source } = await start({ OPENAI_API_KEY: 'sk-launch', GROQ_API_KEY: 'g-1', HOME: '/' });
  expect(environment).toEqual({ OPENAI_API_KEY: 'sk-older', XAI_API_KEY: 'x-1', GROQ_API_KEY: 'g-1' });
  expect(await source('openai')).toEqual(['dotenv', '.env: OPENAI_API_KEY', true]);
  expect(await source('groq')).toEqual(['environment', 'GROQ_API_KEY', true]);
  expect(await source('openai-codex')).toEqual(['oauth', 'login', true]);

  await Promise.all([keys.save('openai', 'sk-new'), keys.save('google', 'g-new')]);
  expect(await readFile(path('.env'), 'latin1')).toBe(others.join(''));
  expect(await source('openai')).toEqual(['secure-storage', 'Desktop secure storage', true]);
  const inUse = { OPENAI_API_KEY: 'sk-new', XAI_API_KEY: 'x-1', GROQ_API_KEY: 'g-1', GEMINI_API_KEY: 'g-new' };
  expect(environment).toEqual(inUse);
  expect((await start({ GROQ_API_KEY: 'g-1' })).environment).toEqual(inUse);

  expect((await readFile(path('provider-keys.enc'))).includes('new')).toBe(false);
  for (const name of await readdir(folder)) expect((await stat(path(name))).mode & 0o777).toBe(0o600);
  expect(log).toBe('');
});

test('an empty entry of the plain file hides a saved key, and no plain file is ever made', async () => {
  await (await start()).keys.save('openai', 'sk-saved');
  expect(await readdir(folder)).toEqual(['provider-keys.enc']);
  await writeFile(path('.env'), 'OPENAI_API_KEY=\n');
  const { environment, source } = await start({ OPENAI_API_KEY: 'sk-launch' });
  expect(environment).toEqual({ OPENAI_API_KEY: '' });
  expect(await source('openai')).toEqual(['dotenv', '.env: OPENAI_API_KEY', false]);
});

test.each([
  ['rubbish', async () => Buffer.from('rubbish')],
  ['half a record', () => storage.encrypt('{"openai":"sk-saved", ')],
  ['a list', () => storage.encrypt('["sk-saved"]')],
])('saved keys that are %s stay as they are, and the other sources go on', async (_, damaged) => {
  const bytes = await damaged();
  await writeFile(path('provider-keys.enc'), bytes);
  const { environment, keys } = await start({ GROQ_API_KEY: 'g-1' });
  expect(environment).toEqual({ GROQ_API_KEY: 'g-1' });
  const error = 'Existing keys could not be read. Restore secure storage and restart.';
  expect(keys.storage).toEqual({ path: path('provider-keys.enc'), error });
  await expect(keys.save('openai', 'sk-new')).rejects.toThrow(error);
  expect(await readFile(path('provider-keys.enc'))).toEqual(bytes);
  expect(log).toContain('provider-keys.enc');
  expect(log).not.toContain('sk-');
});

test('keys of another computer make way for new ones, and are kept', async () => {
  await writeFile(path('provider-keys.enc'), 'theirs');
  vi.spyOn(storage, 'decrypt').mockRejectedValueOnce(new CodedError('other-key'));
  const { keys } = await start();
  await keys.save('openai', 'sk-new');
  expect((await start()).environment).toEqual({ OPENAI_API_KEY: 'sk-new' });
  const aside = (await readdir(folder)).find((name) => name.endsWith('.aside')) ?? '';
  expect(await readFile(path(aside), 'utf8')).toBe('theirs');
});

test('without secret storage nothing is written, and the refusal tells the way out', async () => {
  await writeFile(path('.env'), 'OPENAI_API_KEY=sk-plain\n');
  storage.usable = false;
  const { environment, keys } = await start({ GROQ_API_KEY: 'g-1' });
  expect(environment).toEqual({ GROQ_API_KEY: 'g-1', OPENAI_API_KEY: 'sk-plain' });
  expect(keys.storage.error).toBeNull();
  await expect(keys.save('openai', 'sk-new')).rejects.toThrow(
    /^Secure storage is unavailable\. .*OPENAI_API_KEY.*\.env/,
  );
  expect(await readdir(folder)).toEqual(['.env']);
  expect(await readFile(path('.env'), 'utf8')).toBe('OPENAI_API_KEY=sk-plain\n');
});

test('a plain file that cannot be read is told, left alone, and outdone by a saved key', async () => {
  await mkdir(path('.env'));
  const { environment, keys } = await start({ OPENAI_API_KEY: 'sk-launch' });
  expect(keys.storage.error).toMatch(/^Could not read the API key file\./);
  await keys.save('openai', 'sk-new');
  expect(environment).toEqual({ OPENAI_API_KEY: 'sk-new' });
  expect((await stat(path('.env'))).isDirectory()).toBe(true);
});
