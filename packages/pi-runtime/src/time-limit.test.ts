import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { collectGarbage } from '../../../tests/kit/garbage.js';
import { timeLimit } from './time-limit.js';

test('fires in time, however often memory is cleaned up', async () => {
  const limit = timeLimit(100, new AbortController().signal);
  const heard = new Promise((resolve) => limit.addEventListener('abort', resolve));
  await sleep(10); // what this function has held is gone with its turn
  collectGarbage();
  await heard;
  expect(limit.reason).toMatchObject({ name: 'TimeoutError' });
});

test('fires with its caller', () => {
  const caller = new AbortController();
  const limit = timeLimit(60_000, caller.signal);
  caller.abort('gone');
  expect(limit.reason).toBe('gone');
});
