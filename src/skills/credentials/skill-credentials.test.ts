import { mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { SaveCredentialSchema, skillCredentials } from '../../contracts/skills/credentials.js';
import { USER_LOGIN_CREDENTIAL_ID } from '../../contracts/skills/skills.js';
import { testFolder } from '../folder.fixture.js';
import { LONGEST_SIGN_IN_MS } from './codex-sign-in.js';
import { terminalScript } from './computer.js';
import { SkillCredentials } from './skill-credentials.js';

async function open({ hasKeychain = false } = {}) {
  const folder = join(await testFolder(), 'skill-credentials');
  const kept = new Map<string, string>();
  const keychain = { isOpen: hasKeychain };
  const system = {
    get: async (id: string) => kept.get(id) ?? null,
    put: async (id: string, value: string) => {
      if (!keychain.isOpen) throw new Error('Secure credential storage unavailable');
      kept.set(id, value);
    },
    remove: async (id: string) => void kept.delete(id),
  };
  const computer = { runInTerminal: vi.fn(async () => true), openPage: vi.fn(async () => true) };
  const codex = vi.fn(async (show: (page: string) => void) => {
    show('https://auth.openai.com/here');
    return { token: 'codex-token', accountId: 'me' };
  });
  const credentials = new SkillCredentials(folder, system, computer, codex);
  const save = (input: object) => credentials.save(SaveCredentialSchema.parse({ label: 'Mine', ...input }));
  const envOf = async (id: string, skill = 'Weather API') => (await credentials.resolveRuntimeEnv(id, skill))?.env;
  return { folder, kept, keychain, credentials, computer, save, envOf };
}

const password = { type: 'account_password', account: ' me ', password: ' p"w ' } as const;

test.each([false, true])('a password reaches the run and no file; with a keychain: %s', async (hasKeychain) => {
  const { folder, kept, credentials, save, envOf } = await open({ hasKeychain });
  expect(await credentials.list()).toEqual({ items: [] });
  const saved = await save(password);
  expect(saved).toEqual({
    id: expect.any(String),
    label: 'Mine',
    type: 'account_password',
    account: 'me',
    createdAt: expect.any(String),
    updatedAt: expect.any(String),
  });
  expect(await envOf(saved.id)).toEqual({
    SKILL_AUTH_USER: 'me',
    WEATHER_API_USER: 'me',
    SKILL_AUTH_PASSWORD: ' p"w ',
    SKILL_AUTH_SECRET: ' p"w ',
    WEATHER_API_PASSWORD: ' p"w ',
    WEATHER_API_SECRET: ' p"w ',
  });
  const index = await readFile(join(folder, 'index.json'), 'utf8');
  expect(index).toMatch(
    hasKeychain ? /"encryptedSecret": "connector-secrets"/ : /"[0-9a-f]{24}:[0-9a-f]{32}:[0-9a-f]{10}"/,
  );
  expect(index).not.toContain('p\\"w');

  const changed = await save({ id: saved.id, type: 'account_password', account: 'you' });
  expect(await envOf(changed.id)).toMatchObject({ SKILL_AUTH_USER: 'you', SKILL_AUTH_PASSWORD: ' p"w ' });
  expect(await credentials.remove(saved.id)).toEqual({ removed: true, id: saved.id });
  expect([await credentials.get(saved.id), kept.size]).toEqual([null, 0]);
});

test('a removed credential leaves nothing in a keychain that has refused its last secret', async () => {
  const { kept, keychain, credentials, save } = await open({ hasKeychain: true });
  const { id } = await save(password);
  keychain.isOpen = false;
  await save({ id, ...password });
  await credentials.remove(id);
  expect(kept.size).toBe(0);
});

test('a secret that was altered, or whose key is another one, counts as none', async () => {
  const { folder, save, envOf } = await open();
  const { id } = await save(password);
  const path = join(folder, 'index.json');
  const index = await readFile(path, 'utf8');
  await writeFile(
    path,
    index.replace(/(.)"(?=,\n.*secretType)/, (_all, digit) => `${digit === '0' ? 1 : 0}"`),
  );
  expect(await envOf(id)).toEqual({ SKILL_AUTH_USER: 'me', WEATHER_API_USER: 'me' });
  await writeFile(path, index);
  await writeFile(join(folder, '.vault.key'), 'ab'.repeat(31));
  expect(Object.keys((await envOf(id)) ?? {})).toHaveLength(2);
  expect(await readFile(join(folder, '.vault.key'), 'utf8')).toMatch(/^[0-9a-f]{64}$/);
});

test('a key that cannot be read is not replaced', async () => {
  const { folder, save } = await open();
  await mkdir(join(folder, '.vault.key'), { recursive: true });
  await expect(save(password)).rejects.toThrow('is not a regular file');
});

test('a password is no token after a change of type, and is one again as a password', async () => {
  const { save, envOf } = await open();
  const { id } = await save(password);
  expect(await save({ id, type: 'user_login' })).toMatchObject({ account: 'me', loggedIn: true });
  expect(await save({ id, type: 'oauth' })).toMatchObject({
    loggedIn: false,
    authUrl: expect.stringMatching(/^https:/),
  });
  expect(await envOf(id)).toEqual({});
  await save({ id, type: 'account_password' });
  expect(await envOf(id)).toMatchObject({ SKILL_AUTH_PASSWORD: ' p"w ' });
  expect(await save({ id, type: 'oauth', accessToken: ' t ' })).toMatchObject({ loggedIn: true });
  await expect(save({ id, type: 'account_password' })).rejects.toThrow('Password / secret is required');
});

test.each([
  [{ type: 'account_password' }, 'Account / username is required for account_password credentials.'],
  [{ type: 'account_password', account: 'me' }, 'Password / secret is required for account_password credentials.'],
  [{ type: 'oauth', authUrl: 'login' }, 'OAuth login URL must be a valid HTTPS URL.'],
  [{ type: 'oauth', authUrl: 'http://example.com' }, 'OAuth login URL must use HTTPS.'],
  [{ type: 'credential_file' }, 'Choose a credential file or provide credential file content.'],
  [{ type: 'credential_file', filePath: '/dev/null' }, '/dev/null is not a regular file.'],
  [{ type: 'user_login', id: USER_LOGIN_CREDENTIAL_ID }, 'Credential not found.'],
])('refuses %j', async (input, refusal) => {
  const { credentials, save } = await open();
  await expect(save(input)).rejects.toThrow(refusal);
  expect(await credentials.list()).toEqual({ items: [] });
});

test('a file keeps its name and never leaves its folder', async () => {
  const { folder, credentials, save } = await open();
  const source = join(folder, 'my key.pem');
  const { id } = await save({ type: 'credential_file', fileContent: 'one', fileName: '..' });
  const fileOf = async () => (await credentials.resolveRuntimeEnv(id, ''))?.files[0] ?? '';
  expect(await fileOf()).toBe(join(folder, 'files', id, 'credential.json'));
  await writeFile(source, 'two');
  expect(await save({ id, type: 'credential_file', filePath: source })).toMatchObject({ fileName: 'my_key.pem' });
  expect(await readFile(await fileOf(), 'utf8')).toBe('two');
  await save({ id, type: 'credential_file', fileContent: 'three', fileName: '../key.pem' });
  const path = await fileOf();
  expect(path).toBe(join(folder, 'files', id, '.._key.pem'));
  await credentials.remove(id);
  await expect(readFile(path)).rejects.toThrow('ENOENT');
});

test('a file is found where the data directory is now', async () => {
  const { folder, save } = await open();
  const { id } = await save({ type: 'credential_file', fileName: 'skill-credentials', fileContent: 'abc' });
  const moved = join(dirname(folder), 'moved', 'skill-credentials');
  await mkdir(dirname(moved));
  await rename(folder, moved);
  const nowhere = { get: async () => null, put: async () => {}, remove: async () => {} };
  const file = join(moved, 'files', id, 'skill-credentials');
  expect((await new SkillCredentials(moved, nowhere).resolveRuntimeEnv(id, 'x'))?.files).toEqual([file]);
});

test('signs in with a token, a browser or a terminal', async () => {
  const { credentials, computer, save, envOf } = await open();
  const other = await save({ type: 'oauth', authUrl: 'http://localhost:1/login' });
  expect(await credentials.login(other.id)).toEqual({ credential: other, browserOpened: true, authUrl: other.authUrl });
  expect(await credentials.login(other.id, { accessToken: ' t ' })).toMatchObject({ credential: { loggedIn: true } });
  expect(await envOf(other.id, 'x')).toEqual({ SKILL_AUTH_TOKEN: 't', SKILL_OAUTH_TOKEN: 't', X_TOKEN: 't' });

  const codex = await save({ type: 'oauth' });
  expect(await credentials.login(codex.id, { openBrowser: false })).toMatchObject({ browserOpened: false });
  expect(await credentials.login(codex.id)).toMatchObject({
    credential: { loggedIn: true, account: 'me' },
    authUrl: 'https://auth.openai.com/here',
  });
  expect(await envOf(codex.id)).toMatchObject({ OPENAI_API_KEY: 'codex-token', CHATGPT_ACCOUNT_ID: 'me' });

  const builtIn = await credentials.login(USER_LOGIN_CREDENTIAL_ID, { openBrowser: false });
  expect(builtIn).toMatchObject({ browserOpened: false, authUrl: 'gh auth login' });
  await credentials.login(USER_LOGIN_CREDENTIAL_ID);
  expect(computer.runInTerminal.mock.calls).toEqual([['gh auth login']]);
  await expect(credentials.login((await save(password)).id)).rejects.toThrow('Only OAuth or User Login credentials');
  await expect(credentials.remove(USER_LOGIN_CREDENTIAL_ID)).rejects.toThrow('Credential not found.');
});

test('a login command stays one text of the script', () => {
  expect(terminalScript('say "\\hi"')[1]).toBe('tell application "Terminal" to do script "say \\"\\\\hi\\""');
});

test('the client does not give up on somebody who is still signing in', () => {
  expect(skillCredentials['skills.credentials.login'].patience).toBeGreaterThan(LONGEST_SIGN_IN_MS);
});
