import { expect, test } from 'vitest';
import { collectionText } from './collection-text.js';

const PAGE = 64_000;
const NOTICE = 'output_id: out-1\noutput_next:\ntorvek output slice\n\nthe beginning';

/** A device tool that keeps `text`. `change` says what it answers instead, by the offset that was asked for. */
function keeping(text: string, change: (reply: string, offset: number) => string = (reply) => reply, meta?: string) {
  const characters = [...text];
  const asked: string[][] = [];
  const replyTo = (args: readonly string[]) => {
    if (args[0] !== 'output') return NOTICE;
    if (args[1] === 'meta')
      return meta ?? `id\ntotal_runes: ${characters.length}\ntotal_bytes: ${Buffer.byteLength(text)}\n`;
    const [offset, limit] = [Number(args[4]), Number(args[6])];
    const header = `output_id: out-1\noutput_next:\nslice --offset ${offset + limit} --limit ${PAGE}\n\n`;
    const slice = characters.slice(offset, offset + limit).join('');
    return change(offset + limit < characters.length ? header + slice : slice, offset);
  };
  const commands = {
    async runForCollection(args: readonly string[]) {
      asked.push([...args]);
      return { status: 'succeeded', truncated: false, stdout: replyTo(args) };
    },
  };
  const read = (signal = new AbortController().signal) => collectionText(commands, signal, ['device', 'list'], 2 ** 20);
  return { asked, read };
}

test.each([
  ['one slice', 'ä'.repeat(PAGE), 1],
  ['two slices, characters of two units', '😀'.repeat(PAGE + 1), 2],
])('fetches a kept output whole: %s', async (_, text, slices) => {
  const { asked, read } = keeping(text);
  expect(await read()).toBe(text);
  expect(asked).toHaveLength(2 + slices);
});

test('takes a line feed after a slice, and a last slice with a header', async () => {
  const text = 'x'.repeat(PAGE + 2);
  const { read } = keeping(text, (reply, offset) => (offset ? `${NOTICE.slice(0, -13)}${reply}` : `${reply}\n`));
  expect(await read()).toBe(text);
});

const long = 'x'.repeat(PAGE + 2);
test.each([
  ['Incomplete torvek collection continuation.', (reply: string) => reply.slice(reply.indexOf('\n\n') + 2)],
  ['Incomplete torvek collection continuation.', (reply: string) => reply.replace('out-1', 'out-2')],
  ['Incomplete torvek collection continuation.', (reply: string) => reply.replace(`${PAGE} `, `${PAGE}0 `)],
  ['Incomplete torvek collection slice.', (reply: string) => reply.slice(0, -1)],
  ['Incomplete torvek collection slice.', (reply: string) => `${reply}y`],
  ['Collection byte count does not match metadata.', (reply: string) => reply.replace('xx', 'xä')],
])('%s', async (message, change) => {
  await expect(keeping(long, change).read()).rejects.toThrow(message);
});

test.each([
  'total_runes: 0\ntotal_bytes: 0',
  'total_runes: 5\ntotal_bytes: 4',
  `total_runes: 5\ntotal_bytes: ${2 ** 20 + 1}`,
  'total_runes: 5',
])('asks for no slice after: %j', async (meta) => {
  const { asked, read } = keeping(long, undefined, meta);
  await expect(read()).rejects.toThrow('Invalid or oversized torvek collection metadata.');
  expect(asked).toHaveLength(2);
});

test('starts no command once it is cancelled', async () => {
  const stop = new AbortController();
  const { asked, read } = keeping(long, (reply) => {
    stop.abort();
    return reply;
  });
  await expect(read(stop.signal)).rejects.toThrow('Collection cancelled.');
  expect(asked).toHaveLength(3);
});

test.each([
  [{ status: 'succeeded', truncated: true, stdout: '[]' }, 'torvek command failed'],
  [{ status: 'failed', truncated: false, stdout: '[]' }, 'torvek command failed'],
  [{ status: 'succeeded', truncated: false, stdout: 'ä'.repeat(6) }, 'exceeds its byte limit'],
  [{ status: 'succeeded', truncated: false, stdout: 'output_id: ../x\n' }, 'Unrecognized torvek continuation.'],
])('%j: %s', async (reply, message) => {
  const commands = { runForCollection: async () => reply };
  const { signal } = new AbortController();
  const limit = reply.stdout.startsWith('ä') ? 11 : 100;
  await expect(collectionText(commands, signal, ['device', 'list'], limit)).rejects.toThrow(message);
});
