import { expect, test } from 'vitest';
import { CoalescedTask } from './coalesced-task.js';

test('requests during a run share one further run, which sees the newest state, also after a failure', async () => {
  const seen: string[] = [];
  let state = 'first';
  let running = 0;
  const task = new CoalescedTask(async () => {
    expect(++running).toBe(1);
    const now = state;
    seen.push(now);
    await new Promise((resolve) => setTimeout(resolve, 1));
    running--;
    if (now === 'first') throw new Error('disk full');
  });
  const first = task.request();
  state = 'second';
  const shared = [task.request(), task.request()];
  state = 'third';
  shared.push(first.catch(() => task.request())); // right between the end of one run and the begin of the next
  await expect(first).rejects.toThrow('disk full');
  await Promise.all(shared);
  expect(seen).toEqual(['first', 'third']);
  await task.request();
  expect(seen).toHaveLength(3);
});

test('runs keep their distance, and whoever asked for one does not wait for the pause behind it', async () => {
  let runs = 0;
  let go = () => {};
  const task = new CoalescedTask(
    async () => ++runs,
    () =>
      new Promise<void>((resolve) => {
        go = resolve;
      }),
  );
  expect(await task.request()).toBe(1);
  const next = task.request();
  await new Promise(setImmediate);
  expect(runs).toBe(1);
  go();
  expect(await next).toBe(2);
});
