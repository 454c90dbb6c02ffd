import { afterAll, expect, test, vi } from 'vitest';
import { LastingThread } from './lasting-thread.js';
import type { work } from './thread.fixture.js';

const thread = new LastingThread<typeof work>(new URL('./thread.fixture.js', import.meta.url), {
  timeoutMs: 60_000,
  memoryMb: 200,
});
afterAll(() => thread.close());

test('answers in order from one thread, and passes errors on without ending it', async () => {
  const counts = [thread.call('count', []), thread.call('refuse', []), thread.call('count', [])];
  expect(await Promise.allSettled(counts)).toMatchObject([
    { value: 1 },
    { reason: { code: 'AGENT_INVALID', fields: ['name'] } },
    { value: 2 },
  ]);
});

test.each([
  ['time-limit', 'forever', () => ({ timeoutMs: 100 })],
  ['time-limit', 'askForever', () => ({ timeoutMs: 300 })], // the database engine would take this process with it
  ['aborted', 'forever', () => ({ signal: AbortSignal.timeout(100) })],
  ['ended', 'leave', () => ({})],
  ['memory-limit', 'fillBuffers', () => ({})],
] as const)('%s: begins anew for those who wait', async (code, name, options) => {
  await thread.call('count', []);
  const hanging = thread.call(name, [], options());
  const next = thread.call('count', []);
  await expect(hanging).rejects.toMatchObject({ code });
  expect(await next).toBe(1);
});

test('has the environment itself, since a copy tells upper and lower case apart on Windows, too', async () => {
  await thread.call('count', []);
  vi.stubEnv('KERNEL_TEST', 'changed since');
  expect(await thread.call('variable', ['KERNEL_TEST'])).toBe('changed since');
  vi.unstubAllEnvs();
});

test('whoever is stopped while waiting hears of it at once, and nothing is done for them', async () => {
  const before = await thread.call('count', []);
  const hanging = thread.call('forever', [], { timeoutMs: 2_000 }).catch(() => Date.now());
  await expect(thread.call('count', [], { signal: AbortSignal.timeout(50) })).rejects.toMatchObject({
    code: 'aborted',
  });
  expect(Date.now()).toBeLessThan(await hanging);
  expect(await thread.call('count', [])).toBeLessThanOrEqual(before);
});

test('once closed, it has done what was asked for and takes no more', async () => {
  const other = new LastingThread<typeof work>(new URL('./thread.fixture.js', import.meta.url), {
    timeoutMs: 60_000,
    memoryMb: 200,
  });
  const last = other.call('count', []);
  await other.close();
  expect(await last).toBe(1);
  await expect(other.call('count', [])).rejects.toMatchObject({ code: 'ended' });
});
