import { setImmediate as pause } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { Disposal } from './disposal.js';

test('closes the last opened first, and names what hung or failed', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const parts = new Disposal();
  const log: string[] = [];
  const close = (name: string) => log.push(name);
  parts.own('settings', 'settings', close);
  parts.own('mail', 'mail', () => new Promise(() => {}));
  parts.own('agents', 'agents', async (name) => {
    parts.own('late', 'late', close);
    await pause();
    close(name);
  });
  parts.ownFront('door', 'door', close);
  parts.ownFront('windows', 'windows', close);
  parts.own('endpoint', 'endpoint', () => {
    throw new Error('not listening');
  });
  const closing = Promise.all([parts.close(20), parts.close(20)]);
  await vi.waitUntil(() => log.includes('late'), { interval: 0 });
  await vi.advanceTimersByTimeAsync(20);
  vi.useRealTimers();
  const [left, again] = await closing;
  expect(log).toEqual(['door', 'windows', 'agents', 'late', 'settings']);
  expect(left.map(({ code, parameters }) => [code, ...parameters])).toEqual([
    ['failed', 'endpoint'],
    ['hung', 'mail'],
  ]);
  expect(again).toBe(left);
});
