import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { watchAccess } from './watch-access.js';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('work at a service ends with the access, with the time, or with its caller', () => {
  let isAllowed = true;
  const check = () => {
    if (!isAllowed) throw new Error('Revoked.');
  };
  const caller = new AbortController();
  const begin = () => watchAccess(check, { signal: caller.signal, timeoutMs: 30_000 });
  const [revoked, done] = [begin(), begin()];
  done.stop();
  vi.advanceTimersByTime(10_000);
  isAllowed = false;
  expect(revoked.signal.aborted).toBe(false);
  vi.advanceTimersByTime(100);
  expect(revoked.signal.reason).toMatchObject({ message: 'Revoked.' });

  isAllowed = true;
  const late = begin();
  vi.advanceTimersByTime(30_000);
  expect(late.signal.reason).toMatchObject({ name: 'TimeoutError' });
  const stopped = begin();
  caller.abort();
  expect(stopped.signal.aborted).toBe(true);
  stopped.stop();
  expect(vi.getTimerCount()).toBe(0);
});
