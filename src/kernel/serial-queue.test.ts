import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { KeyedQueue } from './keyed-queue.js';
import { SerialQueue } from './serial-queue.js';

test('tasks run one at a time in the order of their calls, past those that fail', async () => {
  const queue = new SerialQueue();
  const log: string[] = [];
  const task = (name: string, ms: number) =>
    queue.run(async () => {
      log.push(`${name} starts`);
      await wait(ms);
      log.push(`${name} ends`);
      if (name === 'b') throw new Error('b failed');
      return name;
    });
  const results = Promise.allSettled([task('a', 6), task('b', 3), task('c', 0)]);
  await queue.settled();
  expect(log).toEqual(['a starts', 'a ends', 'b starts', 'b ends', 'c starts', 'c ends']);
  expect((await results).map((result) => result.status)).toEqual(['fulfilled', 'rejected', 'fulfilled']);
});

test('shared tasks run side by side, but never beside one that runs alone', async () => {
  const queue = new SerialQueue();
  const log: string[] = [];
  const task = (name: string) => async () => {
    log.push(`${name} starts`);
    await wait(3);
    log.push(`${name} ends`);
    if (name === 'b') throw new Error('b failed');
  };
  const results = [queue.run(task('a')), queue.share(task('b')), queue.share(task('c')), queue.run(task('d'))];
  results.push(queue.share(task('e')));
  await Promise.allSettled(results);
  expect(log.filter((entry) => !/^[bc]/.test(entry))).toEqual([
    'a starts',
    'a ends',
    'd starts',
    'd ends',
    'e starts',
    'e ends',
  ]);
  expect(log.slice(2, 4)).toEqual(['b starts', 'c starts']);
  expect(log.indexOf('d starts')).toBe(6);
});

test('a task that would wait for its own queue is refused, also by way of another queue', async () => {
  const agents = new SerialQueue();
  const outputs = new KeyedQueue();
  const cases = [
    () => agents.run(() => 1),
    () => agents.share(() => 1),
    () => agents.settled(),
    () => outputs.run('report', () => agents.run(() => 1)),
  ];
  for (const inner of cases) {
    await expect(agents.run<unknown>(inner)).rejects.toThrow('cannot wait for the same queue');
    await expect(agents.share<unknown>(inner)).rejects.toThrow('cannot wait for the same queue');
  }
  expect(await agents.run(() => outputs.run('report', () => 'other queues are free'))).toBe('other queues are free');
});

test('what a task leaves running may use the queue when the task has ended', async () => {
  const queue = new SerialQueue();
  const later = await queue.run(() => ({ result: wait(5).then(() => queue.run(() => 'late')) }));
  expect(await later.result).toBe('late');
});

test('only tasks of the same key wait for each other', async () => {
  const queue = new KeyedQueue();
  const log: string[] = [];
  let release = () => {};
  const released = new Promise<void>((resolve) => {
    release = resolve;
  });
  const held = queue.run('a', () => released.then(() => log.push('held')));
  const behind = queue.run('a', () => log.push('behind it'));
  await queue.run('b', () => log.push('free'));
  release();
  await Promise.all([held, behind]);
  expect(log).toEqual(['free', 'held', 'behind it']);
});
