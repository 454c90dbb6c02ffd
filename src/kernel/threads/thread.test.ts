import { expect, test } from 'vitest';
import { Refusal } from '../../contracts/operation.js';
import { CodedError } from '../errors.js';
import type { work } from './thread.fixture.js';
import { threadOf } from './thread.js';

const program = new URL('./thread.fixture.js', import.meta.url);
const inThread = threadOf<typeof work>(program, { timeoutMs: 60_000, memoryMb: 200 });

test('passes bytes and texts both ways, and takes what is given away', async () => {
  const bytes = new Uint8Array(3_000_000).fill(7);
  const { joined, small } = await inThread('join', [bytes, 'héllo'], { give: true });
  expect([joined.length, joined[2_999_999], bytes.length]).toEqual([3_000_006, 7, 0]);
  expect(Buffer.from(small).toString()).toBe('héllo');
});

test('what it leaves open ends with its answer', async () => {
  expect(await inThread('linger', [])).toBe('done');
});

test.each([
  ['refuse', { code: 'AGENT_INVALID', detail: 'Not this one.', fields: ['name'] }, Refusal],
  ['failCoded', { code: 'too-large', message: 'It is large.', parameters: ['file'] }, CodedError],
  ['fail', { message: 'Out of range.', stack: expect.stringContaining('thread.fixture') }, Error],
  ['readNothing', { code: 'ENOTDIR', path: '/dev/null/nowhere' }, Error],
  ['leave', { code: 'ended' }, CodedError],
  ['fillHeap', { code: 'memory-limit' }, CodedError],
  ['fillBuffers', { code: 'memory-limit' }, CodedError],
] as const)('%s: throws %j', async (name, error, type) => {
  const thrown = await inThread(name, []).catch((reason: unknown) => reason);
  expect(thrown).toBeInstanceOf(type);
  expect(thrown).toMatchObject(error);
});

test('ends with its time, and when nobody waits for it any more', async () => {
  const short = threadOf<typeof work>(program, { timeoutMs: 100, memoryMb: 200 });
  await expect(short('forever', [])).rejects.toMatchObject({ code: 'time-limit' });
  await expect(inThread('askForever', [], { signal: AbortSignal.timeout(300) })).rejects.toThrow('Stopped');
  for (const signal of [AbortSignal.abort(), AbortSignal.timeout(100)]) {
    await expect(inThread('forever', [], { signal })).rejects.toMatchObject({ code: 'aborted' });
  }
});
