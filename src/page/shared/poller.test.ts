import { beforeEach, expect, test, vi } from 'vitest';
import { Poller } from './poller.js';

beforeEach(() => {
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

/** Each read takes 5 s, longer than the pause, and must be alone. */
function slowPoller() {
  const seen = { reads: 0, open: 0, answers: [] as number[] };
  const read = async () => {
    const number = ++seen.reads;
    expect(++seen.open).toBe(1);
    await new Promise((resolve) => setTimeout(resolve, 5_000));
    seen.open--;
    if (number === 2) throw new Error('Once');
    return number;
  };
  const onAnswer = (answer: PromiseSettledResult<number>) =>
    seen.answers.push(answer.status === 'fulfilled' ? answer.value : -1);
  return { seen, poller: new Poller(read, onAnswer, (hasFailed) => (hasFailed ? 500 : 1_000)) };
}

test('reads follow each other with a pause, a shorter one after a failure, until nobody watches', async () => {
  const { seen, poller } = slowPoller();
  const stop = poller.start();
  await vi.advanceTimersByTimeAsync(11_600); // two answers, and the third read is under way
  stop();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(seen).toEqual({ reads: 3, open: 0, answers: [1, -1] });
});

test('whoever comes back, or knows of a change, gets a read of their own after the one under way', async () => {
  const { seen, poller } = slowPoller();
  const first = poller.start();
  await vi.advanceTimersByTimeAsync(1_000);
  first();
  const stop = poller.start();
  const refreshed = [poller.refresh(), poller.refresh()]; // share the second read, which fails
  await vi.advanceTimersByTimeAsync(9_400);
  expect(await Promise.all(refreshed)).toEqual([false, false]);
  expect(seen.answers).toEqual([-1]); // the first one was for somebody who had left
  const again = poller.refresh();
  await vi.advanceTimersByTimeAsync(5_000);
  expect([await again, seen.answers]).toEqual([true, [-1, 3]]);
  stop();
  expect([await poller.refresh(), seen.reads]).toEqual([true, 3]);
});

test('what an action has answered is not undone by an older read', async () => {
  const { seen, poller } = slowPoller();
  const stop = poller.start();
  await vi.advanceTimersByTimeAsync(1_000);
  poller.replace(100);
  await vi.advanceTimersByTimeAsync(4_000);
  stop();
  expect(seen).toMatchObject({ reads: 1, answers: [100] });
});
