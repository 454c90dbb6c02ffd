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
