import { once } from 'node:events';
import { expect, test } from 'vitest';
import { collectGarbage } from '../../tests/kit/garbage.js';
import { withinTime } from './deadline.js';

const untilStopped = async (signal: AbortSignal): Promise<unknown> => {
  if (!signal.aborted) await once(signal, 'abort');
  return signal.reason;
};

test('the signal fires in time, however often memory is cleaned up', async () => {
  const { signal } = new AbortController();
  const late = withinTime({ signal, timeoutMs: 50, late: 'Too late.' }, untilStopped);
  collectGarbage();
  expect(await late).toMatchObject({ name: 'TimeoutError', message: 'Too late.' });
});

test('a caller that has stopped before is heard too', async () => {
  expect(await withinTime({ signal: AbortSignal.abort('gone'), timeoutMs: 60_000 }, untilStopped)).toBe('gone');
});
