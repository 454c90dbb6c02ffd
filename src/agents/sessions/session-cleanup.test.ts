import { expect, test, vi } from 'vitest';
import { Marks } from '../marks.js';
import { cleanSessionsHourly } from './session-cleanup.js';

test('every hour the conversations of idle agents are cleaned up', async () => {
  vi.useFakeTimers();
  const marks = new Marks((id) => id === 'busy');
  void marks.during('run', 'starting', () => new Promise(() => {}));
  const cleaned: string[] = [];
  const cleanup = async (id: string) => {
    expect(marks.has('starting', id)).toBe(true);
    cleaned.push(id);
    if (id === 'damaged') throw new Error('damaged');
    return { moved: 0, purged: 0 };
  };
  const list = async () => ['starting', 'busy', 'damaged', 'idle'].map((id) => ({ id })) as never;
  const log = vi.spyOn(console, 'error').mockReturnValue();
  const stop = cleanSessionsHourly({ agents: { list }, sessions: { cleanup }, marks });
  await vi.advanceTimersByTimeAsync(60 * 60 * 1_000);
  expect(cleaned).toEqual(['damaged', 'idle']);
  expect(log).toHaveBeenCalledOnce();
  stop();
  await vi.advanceTimersByTimeAsync(60 * 60 * 1_000);
  expect(cleaned).toHaveLength(2);
  vi.useRealTimers();
  log.mockRestore();
});
