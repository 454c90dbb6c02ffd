import { expect, test, vi } from 'vitest';
import { useScriptedTime } from '../scripted-time.fixture.js';
import { scriptedWorkers } from '../scripted-worker.fixture.js';
import { SpareWorker } from './spare-worker.js';

useScriptedTime();

test('while the user is there, the next worker is ready before it is needed, and knows the keys of now', async () => {
  const { fork, workers } = scriptedWorkers();
  const credentials: Record<string, string> = { KEY: 'old' };
  let isThere = true;
  const model = { provider: 'openai', model: 'scripted' };
  const spare = new SpareWorker(
    fork,
    credentials,
    () => isThere,
    () => model,
  );
  spare.prepare();
  expect(spare.take()).toBe(workers[0]);
  expect(workers.map(({ heard }) => heard)).toEqual([[{ type: 'prepare', ...model }]]);
  await vi.advanceTimersByTimeAsync(3_000);
  expect(workers).toHaveLength(2);

  credentials.KEY = 'new';
  expect(spare.take()).toBe(workers[2]);
  expect(workers.map(({ isKilled }) => isKilled)).toEqual([false, true, false]);

  await vi.advanceTimersByTimeAsync(3_000);
  workers[3]?.exit(); // whatever ended it
  expect(spare.take()).toBe(workers[4]);

  await vi.advanceTimersByTimeAsync(3_000);
  isThere = false;
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(workers.slice(5).map(({ isKilled }) => isKilled)).toEqual([true]);

  spare.expect(); // from the command line
  expect(spare.take()).toBe(workers[6]);
  await vi.advanceTimersByTimeAsync(3_000);
  expect(workers).toHaveLength(8);
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(workers[7]?.isKilled).toBe(true);
});
