/*
 * Runs the Codex sign-in, the token renewal and the credential file against a scripted sign-in
 * service on this machine. Each test gets its own folder and service, and `create` builds the
 * object under test from both. `dialog` plays the user and collects the events, while
 * `browserAddress` turns the login address from those events into the callback that a browser
 * would request. The tests then compare `codex.grants`, the token requests as the service received
 * them, with what `auth.json` holds.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { build } from 'esbuild';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type ScriptedSignIn, startScriptedSignIn } from '../../../../tests/kit/scripted-provider-sign-in.js';
import { readStoredCredential } from './credentials.js';
import { DeredUrezuvo } from './dered-urezuvo.js';
import type { SignInDialog, SignInEvent } from './sign-in.js';

let folder: string;
let authPath: string;
let codex: ScriptedSignIn;
/**
 * Reads `authPath` and `codex` at each call, so it must run inside a test, after `beforeEach` has
 * set them.
 */
const create = () => DeredUrezuvo.create({ authPath, codexService: codex.service });

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'pi-sign-in-'));
  authPath = join(folder, 'auth.json');
  codex = await startScriptedSignIn();
});
afterEach(async () => {
  await codex.close();
  await rm(folder, { recursive: true });
});

/** Chooses a method and leaves the question for the address open until `paste` answers it. */
function dialog(method: string, paste: SignInDialog['prompt'] = () => new Promise(() => {})) {
  // The sign-in pushes into the same array that the test polls, so events show up while `signIn`
  // is still pending.
  const events: SignInEvent[] = [];
  const prompt: SignInDialog['prompt'] = (question) =>
    question.type === 'choice' ? Promise.resolve(method) : paste(question);
  const notify = (event: SignInEvent) => void events.push(event);
  return { events, signal: new AbortController().signal, prompt, notify };
}

/**
 * `vi.waitFor` calls again as long as the promise rejects, so this waits for the first event. The
 * callback is built from the `redirect_uri` and `state` of the login address, which makes it the
 * one that this sign-in accepts.
 */
async function browserAddress(events: SignInEvent[]): Promise<{ asked: URLSearchParams; callback: URL }> {
  const [event] = await vi.waitFor(() => (events.length > 0 ? events : Promise.reject(new Error('No address yet.'))));
  const asked = new URL(event?.url ?? '').searchParams;
  const callback = new URL(asked.get('redirect_uri') ?? '');
  callback.hostname = '127.0.0.1'; // no detour over the other address of this machine
  callback.search = new URLSearchParams({ code: 'browser', state: asked.get('state') ?? '' }).toString();
  return { asked, callback };
}

test('signs in through the browser and turns strangers away', async () => {
  // An entry of another provider is there from the start, to show that signing in and out leaves
  // it alone.
  await writeFile(authPath, '{"openai": {"type": "api_key", "key": "stays"}}');
  const models = await create();
  const talk = dialog('browser');
  // Not awaited yet: it can end only after the callback has been requested below.
  const signedIn = models.signIn('openai-codex', 'oauth', talk);
  const { asked, callback } = await browserAddress(talk.events);
  const forged = new URL(callback);
  forged.searchParams.set('state', 'forged');
  // A wrong `state` gets a 400 and must not end the sign-in, because the true callback still has
  // to get through afterwards.
  expect((await fetch(forged)).status).toBe(400);
  // A request whose path is just `//` must be answered as well, and must not bring the listener
  // down.
  expect((await fetch(`${callback.origin}//`)).status).toBe(400);
  expect((await fetch(callback)).status).toBe(200);
  await signedIn;

  const [grant] = codex.grants;
  expect(grant?.get('code')).toBe('browser');
  // The verifier sent with the code must hash to the challenge in the login address; that is how
  // the service ties the two requests together.
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(grant?.get('code_verifier') ?? ''));
  expect(asked.get('code_challenge')).toBe(Buffer.from(hash).toString('base64url'));
  expect(await readStoredCredential('openai-codex', authPath)).toMatchObject({
    type: 'oauth',
    access: expect.stringMatching(/^head\./),
    refresh: 'refresh-1',
    accountId: 'account-7',
  });
  // The mask keeps the permission bits; 0o600 lets the owner read and write and nobody else.
  expect((await stat(authPath)).mode & 0o777).toBe(0o600);
  await expect(fetch(callback)).rejects.toThrow(); // nothing listens any more

  await models.signOut('openai-codex');
  expect(JSON.parse(await readFile(authPath, 'utf8'))).toEqual({ openai: { type: 'api_key', key: 'stays' } });
  // The listing also proves that no lock or temporary file stays behind.
  expect(await readdir(folder)).toEqual(['auth.json']);
});

test('the user can bring the address when the browser does not come back', async () => {
  // The first answer is no address and the second carries a foreign `state`, so the question comes
  // back twice. The third call finds the list empty and pastes the true address, and no other code
  // reaches the token service.
  const answers = ['rubbish', 'http://localhost/auth/callback?code=x&state=forged'];
  const talk = dialog('browser', async () => answers.shift() ?? (await browserAddress(talk.events)).callback.href);
  await (await create()).signIn('openai-codex', 'oauth', talk);
  expect(codex.grants.map((grant) => grant.get('code'))).toEqual(['browser']);
});

test('signs in with a device code once it has been typed', async () => {
  const talk = dialog('device_code');
  const signedIn = (await create()).signIn('openai-codex', 'oauth', talk);
  await vi.waitFor(() => expect(talk.events).toMatchObject([{ type: 'device_code', userCode: 'ABCD-1234' }]));
  // Nothing is stored while the code is waiting to be typed.
  expect(await readStoredCredential('openai-codex', authPath)).toBeUndefined();
  codex.approve();
  await signedIn;
  // The device flow redeems its code with a redirect address of its own, not with the browser's
  // callback.
  expect(codex.grants[0]?.get('redirect_uri')).toBe(codex.service.deviceRedirectUrl);
});

test('a cancelled sign-in, or one whose address the caller refuses, leaves nothing behind', async () => {
  const models = await create();
  const stop = new AbortController();
  // The later `signal` replaces the one from `dialog`, so that the test can abort it. The reason
  // given to `abort` is the error that the caller sees.
  const cancelled = models.signIn('openai-codex', 'oauth', { ...dialog('browser'), signal: stop.signal });
  setTimeout(() => stop.abort(new Error('Cancelled.')), 20);
  await expect(cancelled).rejects.toThrow('Cancelled.');
  // Throws in the middle of the browser flow, after the listener was started and before the user
  // is asked for the address.
  const notify = () => {
    throw new Error('Unexpected login URL');
  };
  await expect(models.signIn('openai-codex', 'oauth', { ...dialog('browser'), notify })).rejects.toThrow('Unexpected');
  expect(await readdir(folder)).toEqual([]);
});

test('several processes renew an ended token with one use of the refresh token', async () => {
  const ended = { type: 'oauth', access: 'old', refresh: 'refresh-0', expires: Date.now() - 1000 };
  await writeFile(authPath, JSON.stringify({ 'openai-codex': ended, other: { type: 'unknown' } }));
  // A lock whose owner is gone must not block the renewal.
  await writeFile(`${authPath}.lock`, '999999999 left by a process that was killed');
  const program = join(folder, 'renew.mjs');
  // Bundles a small program that plain Node can run, since the lock has to be tried between real
  // processes. `resolveDir` lets its relative import start from this folder, and the banner
  // supplies `require` to bundled code that expects it in an ES module.
  await build({
    stdin: {
      contents: `import { DeredUrezuvo } from './dered-urezuvo.js';
        const models = await DeredUrezuvo.create(JSON.parse(process.argv[2]));
        console.log((await models.getAuth('openai-codex')).auth.apiKey);`,
      resolveDir: import.meta.dirname,
    },
    bundle: true,
    platform: 'node',
    format: 'esm',
    banner: { js: "import { createRequire } from 'node:module'; const require = createRequire(import.meta.url);" },
    outfile: program,
  });
  const options = JSON.stringify({ authPath, codexService: codex.service });
  const runs = Array.from({ length: 3 }, () => promisify(execFile)(process.execPath, [program, options]));
  const tokens = (await Promise.all(runs)).map(({ stdout }) => stdout.trim());
  // Whoever gets the lock first spends `refresh-0`. The others read the entry again under the
  // lock, find it renewed and print that token, so three runs make one grant.
  expect(codex.grants.map((grant) => grant.get('refresh_token'))).toEqual(['refresh-0']);
  expect(new Set(tokens).size).toBe(1);
  expect(JSON.parse(await readFile(authPath, 'utf8'))).toMatchObject({
    'openai-codex': { access: tokens[0], refresh: 'refresh-1' },
    other: { type: 'unknown' },
  });
});

test('a refused renewal asks for a new sign-in and keeps the entry', async () => {
  // An `expires` of 1 is one millisecond after the start of 1970, so the token counts as ended.
  const ended = { type: 'oauth', access: 'old', refresh: 'used', expires: 1 };
  await writeFile(authPath, JSON.stringify({ 'openai-codex': ended }));
  const models = await create();
  await models.getAuth('openai-codex');
  // Puts the spent refresh token back, so the next renewal presents it a second time and is
  // refused with 401.
  await writeFile(authPath, JSON.stringify({ 'openai-codex': ended }));
  await expect(models.getAuth('openai-codex')).rejects.toThrow(/401.*Sign in again/);
  expect(JSON.parse(await readFile(authPath, 'utf8'))).toEqual({ 'openai-codex': ended });
});

// The cases are JSON cut off inside a token, a list in place of the object, and an entry without
// its tokens.
test.each(['{"openai-codex": {"type": "oauth", "access": "sec', '[]', '{"openai-codex": {"type": "oauth"}}'])(
  'a damaged auth.json is told without its content and never overwritten: %s',
  async (text) => {
    await writeFile(authPath, text);
    // The lookahead fails the match if `sec`, the start of the token, follows in the message.
    await expect(readStoredCredential('openai-codex', authPath)).rejects.toThrow(/auth\.json is damaged(?!.*sec)/);
    // The text ending in `}}` is a readable object with one bad entry, which signing out may
    // remove, so it is left out here.
    if (!text.endsWith('}}')) await expect((await create()).signOut('openai-codex')).rejects.toThrow(/damaged/);
    expect(await readFile(authPath, 'utf8')).toBe(text);
  },
);
