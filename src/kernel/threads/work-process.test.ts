import { expect, test, vi } from 'vitest';
import type { work } from './thread.fixture.js';
import { processOf } from './work-process.js';

const program = new URL('./thread.fixture.ts', import.meta.url);
const inProcess = processOf<typeof work>(program, { timeoutMs: 60_000 });
vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../../../tests/kit/program-sources.mjs', import.meta.url).href}`);

test('passes values and errors both ways', async () => {
  const { joined } = await inProcess('join', [new Uint8Array(3_000_000).fill(7), 'héllo']);
  expect([joined.length, joined[2_999_999]]).toEqual([3_000_006, 7]);
  await expect(inProcess('refuse', [])).rejects.toMatchObject({ code: 'AGENT_INVALID', fields: ['name'] });
  await expect(inProcess('leave', [])).rejects.toMatchObject({ code: 'ended' });
});

test('ends with its time, and when nobody waits for it any more, whatever it is doing', async () => {
  const short = processOf<typeof work>(program, { timeoutMs: 1_000 });
  await expect(short('forever', [])).rejects.toMatchObject({ code: 'time-limit' });
  for (const signal of [AbortSignal.abort(), AbortSignal.timeout(1_000)]) {
    await expect(inProcess('forever', [], { signal })).rejects.toMatchObject({ code: 'aborted' });
  }
});
