import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ScriptedSignIn, startScriptedSignIn } from '../../tests/kit/scripted-provider-sign-in.js';
import { CodexAuthStatusSchema } from '../contracts/models/codex-auth.js';
import { CodexAuth, type CodexAuthOptions } from './codex-auth.js';

let folder: string;
let codex: ScriptedSignIn;
const opened: string[] = [];
const changed = vi.fn();

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'codex-auth-'));
  codex = await startScriptedSignIn();
  opened.length = 0;
  changed.mockClear();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await codex.close();
  await rm(folder, { recursive: true });
});

const create = (options: Partial<CodexAuthOptions> = {}) =>
  new CodexAuth({
    authPath: join(folder, 'auth.json'),
    modelsPath: join(folder, 'models.json'),
    changed,
    openUrl: async (url) => {
      opened.push(url);
      throw new Error('There is no browser.');
    },
    service: codex.service,
    ...options,
  });

/** Waits until the sign-in has come that far. Every view on the way must keep its contract. */
const until = (auth: CodexAuth, expected: object) =>
  vi.waitFor(async () => {
    const view = CodexAuthStatusSchema.parse(await auth.status());
    expect(view).toMatchObject(expected);
    return view;
  }, 10_000);
const ended = { url: null, userCode: null, promptId: null };

test('two sign-ins at once are one, and the device code is shown until it was used', async () => {
  const auth = create();
  const [first, second] = await Promise.all([auth.start('device_code'), auth.start('browser')]);
  expect(first).toMatchObject({ state: 'starting', signedIn: false, loginId: expect.any(String) });
  expect(second.loginId).toBe(first.loginId);
  await until(auth, { state: 'waiting', url: codex.service.devicePageUrl, userCode: 'ABCD-1234' });
  codex.approve();
  const { loginId } = await until(auth, { ...ended, state: 'succeeded', signedIn: true, loginId: first.loginId });
  expect([opened, codex.grants.length, changed.mock.calls.length]).toEqual([[codex.service.devicePageUrl], 1, 1]);
  expect(await auth.cancel({ loginId: loginId ?? '' })).toMatchObject({ state: 'succeeded', signedIn: true });

  const restarted = create();
  expect(await restarted.status()).toMatchObject({
    state: 'idle',
    message: 'Signed in. Select a Codex model and test the profile.',
  });
  const signedOut = { ...ended, state: 'idle', signedIn: false, loginId: null };
  expect(await restarted.logout()).toMatchObject(signedOut);
  expect(await readFile(join(folder, 'auth.json'), 'utf8')).not.toContain('refresh');
});

test('the address of the browser is taken once, for the question that waits', async () => {
  const auth = create();
  await auth.start('browser');
  const view = await until(auth, { state: 'waiting', promptId: expect.any(String) });
  const answer = (value: string, { loginId, promptId } = view) =>
    auth.submit({ loginId: loginId ?? '', promptId: promptId ?? '', value });
  const refusal = { code: 'INVALID_REQUEST', fields: ['loginId', 'promptId'] };
  await expect(answer('x', { ...view, loginId: crypto.randomUUID() })).rejects.toMatchObject(refusal);

  const wrong = answer('http://localhost/somewhere');
  await expect(answer('again')).rejects.toMatchObject(refusal);
  expect((await wrong).promptId).not.toBe(view.promptId);
  const message = expect.stringContaining('not the address at which this sign-in ended');
  const next = await until(auth, { promptId: expect.any(String), message });
  const state = new URL(opened[0] ?? '').searchParams.get('state');
  await answer(`${codex.service.callbackUrl}?code=browser&state=${state}`, next);
  await until(auth, { ...ended, state: 'succeeded', signedIn: true });
  await expect(answer('late', next)).rejects.toMatchObject(refusal);
});

test('ends as cancelled when the user or the time says so, or when the user signs out', async () => {
  const cancelled = { ...ended, state: 'cancelled', message: 'Sign-in cancelled or timed out.' };
  const auth = create();
  const { loginId } = await auth.start('browser');
  await until(auth, { state: 'waiting' });
  await expect(auth.cancel({ loginId: crypto.randomUUID() })).rejects.toMatchObject({ fields: ['loginId'] });
  expect(await auth.cancel({ loginId: loginId ?? '' })).toMatchObject({ ...cancelled, loginId });

  await auth.start('device_code');
  const signingOut = auth.logout();
  await expect(auth.start('browser')).rejects.toThrow('A sign-out is in progress.');
  expect(await signingOut).toMatchObject({ state: 'idle', signedIn: false, loginId: null });

  const hasty = create({ timeoutMs: 30 });
  await hasty.start('device_code');
  await until(hasty, cancelled);
  expect(codex.grants).toEqual([]);
});

test('a refused sign-in, or one that leads to another host, fails without a trace', async () => {
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const failed = { ...ended, state: 'failed', signedIn: false };
  const auth = create();
  await auth.start('browser');
  await until(auth, { state: 'waiting', url: expect.any(String) });
  const callback = new URL(codex.service.callbackUrl);
  callback.hostname = '127.0.0.1';
  callback.search = `?error=access_denied&state=${new URL(opened[0] ?? '').searchParams.get('state')}`;
  await fetch(callback);
  await until(auth, failed);

  opened.length = 0;
  const misled = create({ service: { ...codex.service, authorizeUrl: 'https://sign-in.test/authorize' } });
  await misled.start('device_code');
  await until(misled, failed);
  expect(opened).toEqual([]);
  expect(errors).toHaveBeenCalledTimes(2);
});

test('a refresh that the provider refuses is told, and the models are read anew all the same', async () => {
  const auth = create();
  expect(await auth.refreshModels()).toEqual({
    refreshed: false,
    message: 'Catalog refresh failed; retry after checking sign-in and connection.',
  });
  expect(changed).toHaveBeenCalledOnce();
});

test('after a failed beginning the next attempt starts afresh', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await writeFile(join(folder, 'models.json'), '{');
  const auth = create();
  await auth.start('device_code');
  await until(auth, { state: 'failed' });
  await rm(join(folder, 'models.json'));
  codex.approve();
  await auth.start('device_code');
  await until(auth, { state: 'succeeded' });
});
