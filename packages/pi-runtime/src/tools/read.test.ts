import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder, textOf } from './folder.fixture.js';
import { createReadToolDefinition } from './read.js';

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
const wide = Buffer.from(PIXEL);
wide.writeUInt32BE(9000, 16);

test.each([
  ['Windows line ends, a byte-order mark, no final line feed', '\uFEFFgrüße\r\n😀', {}, 'grüße\n😀'],
  ['a window', 'one\ntwo\nthree\n', { offset: 2, limit: 1 }, 'two\n\n[Lines 2 to 2 of 3. Read on with offset 3.]'],
  ['the last lines', 'one\ntwo\nthree', { offset: 2 }, 'two\nthree'],
  ['nothing', '', {}, '[The file is empty.]'],
  ['UTF-16', Buffer.from('\uFEFFgrüße\n😀', 'utf16le'), {}, 'grüße\n😀'],
  ['UTF-16 of the other order', Buffer.from('\uFEFFgrüße', 'utf16le').swap16(), {}, 'grüße'],
  ['Latin-1', Buffer.from('grüße', 'latin1'), {}, 'grüße\n\n[The text is not UTF-8 and is shown as Latin-1.]'],
  [
    'damage',
    Buffer.from([...Buffer.from('ü'), 0xfc]),
    {},
    'ü\ufffd\n\n[Some characters are not UTF-8 and are shown as \ufffd.]',
  ],
])('shows %s', async (_name, content, args, expected) => {
  const read = createReadToolDefinition(await testFolder({ file: content }));
  expect(await textOf(read, { path: 'file', ...args })).toBe(expected);
});

test('cuts a long line between characters and leads on to the next', async () => {
  const read = createReadToolDefinition(await testFolder({ file: `x${'😀'.repeat(20_000)}\nnext` }));
  const text = await textOf(read, { path: 'file' });
  expect(text).toMatch(/^x(😀)+\n\n\[Line 1 is too long.* Read on with offset 2\.\]$/u);
  expect(text.length).toBeLessThan(30_000);
});

test('reads a window out of a stream', async () => {
  const piece = Buffer.from('0123456789abcde\n'.repeat(65_536));
  const read = createReadToolDefinition('/', {
    operations: {
      access: async () => {},
      readFile: async () =>
        (async function* () {
          for (let count = 0; count < 16; count += 1) yield piece;
        })(),
    },
  });
  const text = await textOf(read, { path: 'large', offset: 1_000_000 });
  expect(text).toContain('[Lines 1000000 to 1001999 of 1048576. Read on with offset 1002000.]');
});

test('shows pictures, told by their content', async () => {
  const read = createReadToolDefinition(await testFolder({ 'photo.txt': PIXEL }));
  const { content } = await read.execute('call', { path: 'photo.txt' });
  expect(content[1]).toEqual({ type: 'image', mimeType: 'image/png', data: PIXEL.toString('base64') });
});

test.each([
  ['bytes', /a binary file/],
  ['report.pdf', /a PDF document/],
  ['wide.png', /9000 × 1 pixels/],
  ['cut.png', /damaged/],
  ['.', /List it with ls/],
  ['pipe', /not a regular file/],
  ['missing', /^missing does not exist\.$/],
])('refuses %s in words', async (path, reason) => {
  const folder = await testFolder({
    bytes: new Uint8Array([65, 0, 66]),
    'report.pdf': '%PDF-1.7\n',
    'wide.png': wide,
    'cut.png': PIXEL.subarray(0, 12),
  });
  execFileSync('mkfifo', [join(folder, 'pipe')]);
  await expect(textOf(createReadToolDefinition(folder), { path })).rejects.toThrow(reason);
});
