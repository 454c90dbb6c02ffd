import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { ben } from '../../../tests/kit/google.js';
import { scopesOf } from './connector.js';
import { id, openGoogleLab, openOver } from './google-lab.fixture.js';

test('an account has what the user has allowed, and nothing of it is kept in the clear', async () => {
  const lab = await openGoogleLab();
  const begun = await lab.start(['gmail.read', 'drive.read']);
  expect(begun).toMatchObject({ login: { state: 'waiting-user' }, clientConfigured: true });
  const page = new URL(lab.pages[0] ?? '');
  const { origin } = new URL(page.searchParams.get('redirect_uri') ?? '');
  for (const path of ['/favicon.ico', '/?code=stolen', '/?state=guessed&code=x']) {
    expect((await fetch(origin + path)).status).toBe(400);
  }
  await lab.accounts.requestConnect(id, lab.revisionNow(), { agentId: 'writer', capabilities: ['gmail.read'] });
  expect(await lab.google.consent(page.href, { without: ['drive.readonly'] })).toContain('You can close this page');
  expect(await lab.ended()).toMatchObject({ state: 'succeeded', code: 'none' });

  const account = lab.accounts.inspect(id);
  expect(account).toMatchObject({ auth: 'authorized', accountEmail: 'ana@north.example' });
  expect(account.capabilities.map(({ status }) => status)).toEqual(['unknown', 'missing-scope', 'missing-scope']);
  expect(await readdir(join(lab.directory, 'credentials'))).toEqual([`${id}.enc`]);
  await expect(fetch(origin)).rejects.toThrow();
});

test.each([
  ['somebody else signs in', { person: ben }, 'failed', 'identity-mismatch'],
  ['the user refuses', { refuses: true }, 'failed', 'denied'],
  ['the user unticks everything', { without: ['gmail.readonly'] }, 'failed', 'denied'],
] as const)('a disconnected account stays as it is when %s', async (_, how, state, code) => {
  const lab = await openGoogleLab();
  await lab.signIn();
  await lab.signIns.disconnect(id, lab.revisionNow());
  const before = lab.accounts.get(id);
  expect(before).toMatchObject({ auth: 'needs-login', accountEmail: 'ana@north.example' });
  expect(await lab.signIn(how, ['gmail.read'])).toMatchObject({ state, code });
  expect(lab.accounts.get(id)).toEqual(before);
  expect(await readdir(join(lab.directory, 'credentials'))).toEqual([]);
  expect(await lab.signIn()).toMatchObject({ state: 'succeeded' });
});

test.each([
  ['a client for web servers', (client: object) => JSON.stringify({ web: client })],
  ['a damaged one', () => '{"installed": {"client_id'],
])('nobody can sign in with %s, and nothing of its file is said', async (_, textOf) => {
  const said = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => said.mockRestore());
  const lab = await openGoogleLab();
  await writeFile(join(lab.directory, 'client.json'), textOf(lab.google.client.installed));
  const next = await openOver(lab);
  expect(await next.signIns.status(id)).toMatchObject({ clientConfigured: false, secureStorageAvailable: true });
  await expect(next.start()).rejects.toThrow('client-not-configured');
  expect(said.mock.calls.join()).toContain('client.json is no file of a Google client');
  expect(said.mock.calls.join()).not.toContain('client_id');
});

test('who has no browser is told what to do, and can begin again', async () => {
  const lab = await openGoogleLab();
  const open = vi.spyOn(lab.pages, 'push').mockImplementation(() => {
    throw new Error('No browser.');
  });
  await expect(lab.start()).rejects.toThrow('Choose a default browser');
  expect(await lab.signIns.status(id)).toMatchObject({ login: { state: 'failed', code: 'authorization-failed' } });
  open.mockRestore();
  expect(await lab.signIn()).toMatchObject({ state: 'succeeded' });
});

test('tokens that arrive too late are dropped', async () => {
  const lab = await openGoogleLab();
  let answer = (_: object) => {};
  const late = () => lab.google.instead.push({ path: '/token', answer: new Promise((resolve) => (answer = resolve)) });
  const tokens = {
    access_token: 'a',
    refresh_token: 'r',
    expires_in: 3_600,
    scope: scopesOf(['gmail.read']).join(' '),
  };
  const exchanging = async () => {
    late();
    const { login } = await lab.start();
    await lab.google.consent(lab.pages.at(-1) ?? '');
    await vi.waitFor(async () => expect((await lab.signIns.status(id)).login?.state).toBe('exchanging'));
    return login?.id ?? '';
  };
  const { login } = await lab.signIns.cancel(id, await exchanging());
  answer({ body: tokens });
  expect(login).toMatchObject({ state: 'cancelled', code: 'cancelled' });

  await exchanging();
  await lab.accounts.removeUnused(id, lab.revisionNow());
  await lab.signIns.forget(id);
  answer({ body: tokens });
  expect((await lab.signIns.status(id)).login).toBeNull();
  expect(await readdir(join(lab.directory, 'credentials')).catch(() => [])).toEqual([]);
});

test('whenever the application is killed, the next start finds a whole sign-in or none', async () => {
  const outcomes = new Set<string>();
  for (let kept = 0; !outcomes.has('never killed'); kept++) {
    const lab = await openGoogleLab();
    await lab.start();
    const changes = lab.killAfter(kept);
    await lab.google.consent(lab.pages[0] ?? '');
    await vi.waitFor(async () => {
      const { login } = await lab.signIns.status(id);
      if (changes() <= kept && login?.state !== 'succeeded') throw new Error('Not yet.');
    });
    if (changes() <= kept) outcomes.add('never killed');

    const next = await openOver(lab);
    const { login } = await next.signIns.status(id);
    const { auth } = next.accounts.get(id);
    const files = await readdir(join(lab.directory, 'credentials')).catch(() => []);
    const isWhole = login?.state === 'succeeded' && auth === 'authorized' && files.join() === `${id}.enc`;
    const isNone = login?.state === 'paused' && auth === 'needs-login' && files.length === 0;
    expect({ kept, isSound: isWhole !== isNone, login, auth, files }).toMatchObject({ isSound: true });
    outcomes.add(isWhole ? 'whole' : 'none');
    if (isWhole) await next.reader.read({ id, action: 'calendar.list', limit: 10 });
  }
  expect(outcomes).toEqual(new Set(['none', 'whole', 'never killed']));
});
