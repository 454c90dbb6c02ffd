import { beforeEach, expect, test, vi } from 'vitest';
import type { CodexAuthStatusSchema } from '../../../contracts/models/codex-auth.js';
import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import { FakeProviders } from '../../shared/providers.fixture.js';
import { CodexSignIn } from './codex-sign-in.js';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

const loginId = '7f3c1e58-6f0c-4f5e-9f37-0a3a3a0c1d11';
const promptId = '0b9b3a52-53c1-4b43-8a3f-5d2f2a7e9c22';
const attempt = { state: 'waiting', loginId, promptId } as const satisfies Partial<CodexAuthStatusSchema>;

async function watched(view: Partial<CodexAuthStatusSchema> = {}) {
  const host = new FakeHost();
  const providers = new FakeProviders(host);
  providers.auth = { ...providers.auth, ...view };
  const onProvider = vi.fn();
  const invoke = vi.spyOn(host.api, 'invoke');
  const signIn = new CodexSignIn(host.api, onProvider);
  const end = signIn.watch();
  await vi.advanceTimersByTimeAsync(0);
  return { host, providers, onProvider, invoke, signIn, end, state: () => signIn.store.state };
}

test('asks every second while the user is at it, else every five, and tells when who is signed in has changed', async () => {
  const { host, providers, onProvider, end } = await watched();
  expect([host.count('provider.auth.status'), onProvider.mock.calls.length]).toEqual([1, 1]);
  await vi.advanceTimersByTimeAsync(4_900);
  expect(host.count('provider.auth.status')).toBe(1);
  providers.auth = { ...providers.auth, ...attempt };
  await vi.advanceTimersByTimeAsync(200);
  const before = host.count('provider.auth.status');
  await vi.advanceTimersByTimeAsync(3_000);
  expect(host.count('provider.auth.status') - before).toBe(3);
  providers.auth = { ...providers.auth, state: 'succeeded', signedIn: true };
  await vi.advanceTimersByTimeAsync(1_000);
  expect(onProvider).toHaveBeenCalledTimes(2);
  end();
  const last = host.count('provider.auth.status');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(host.count('provider.auth.status')).toBe(last);
});

test('asks again for a lost answer with the same key, and then for how things stand', async () => {
  const { providers, invoke, signIn, state } = await watched();
  invoke.mockClear();
  invoke.mockImplementationOnce(async () => {
    providers.auth = { ...providers.auth, ...attempt }; // the host has heard it
    throw new Error('The answer was lost.');
  });
  const old = { ...providers.auth, state: 'starting', loginId } as const;
  invoke.mockResolvedValueOnce({ ok: true, data: old });
  await signIn.signIn();
  const [first, second, third] = invoke.mock.calls;
  expect(first).toEqual(['provider.auth.login', { method: 'browser' }, expect.stringMatching(/^[\w-]{36}$/)]);
  expect(second).toEqual(first);
  expect(third?.[0]).toBe('provider.auth.status');
  expect(state()).toMatchObject({ view: { state: 'waiting' }, busy: undefined, error: '' });
});

test.each([
  ['taken', async (view: CodexAuthStatusSchema) => view, ''],
  ['refused', async () => refusal('INVALID_REQUEST', 'provider.auth.submit'), 'The request contains missing'],
  ['lost twice', () => Promise.reject(new Error('gone')), 'Could not confirm sign-in.'],
])('what was pasted is gone when it was %s', async (_, answer, error) => {
  const { host, providers, signIn, state } = await watched(attempt);
  host.answers['provider.auth.submit'] = () => answer(providers.auth);
  signIn.store.set({ pasted: 'secret' });
  await signIn.complete();
  const sent = host.requests.find(({ operation }) => operation === 'provider.auth.submit');
  expect(sent?.input).toEqual({ loginId, promptId, value: 'secret' });
  expect(state()).toMatchObject({ pasted: '', error: expect.stringContaining(error), busy: undefined });
});

test('a lost cancellation is not sent again', async () => {
  const { host, signIn, state } = await watched(attempt);
  host.answers['provider.auth.cancel'] = () => Promise.reject(new Error('gone'));
  await signIn.cancel();
  expect(host.count('provider.auth.cancel')).toBe(1);
  expect(state().error).toContain('Could not confirm');
});

test('new models are told of until the next poll, and leave what is being pasted', async () => {
  const { signIn, onProvider, state } = await watched({ signedIn: true, message: 'Signed in.' });
  signIn.store.set({ pasted: 'half' });
  await signIn.refreshModels();
  expect(state()).toMatchObject({ view: { message: 'Catalog refreshed.' }, pasted: 'half', busy: undefined });
  expect(onProvider).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(5_000);
  expect(state().view?.message).toBe('Signed in.');
});
