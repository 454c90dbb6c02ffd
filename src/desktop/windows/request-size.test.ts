import { expect, test } from 'vitest';
import { validDesktopRequestSize } from './request-size.js';

const start = (input: object) => ({ operation: 'execution.start', input: { prompt: 'Hello', ...input } });
const imageOf = (bytes: number) => ({
  name: 'a.png',
  mimeType: 'image/png',
  data: Buffer.alloc(bytes).fill('\x89PNG\r\n\x1a\n', 0, 8, 'latin1').toString('base64'),
});
const image = imageOf(5 * 2 ** 20);
const file = {
  name: 'a.bin',
  mimeType: 'application/octet-stream',
  data: Buffer.alloc(4 * 2 ** 20).toString('base64'),
};
const attachments = { images: [image, image], files: [file, file, file] };

test.each([
  ['two images and three files of full size', start(attachments), true],
  ['a longer prompt beside them', start({ ...attachments, prompt: 'x'.repeat(64_001) }), false],
  ['a fifth image', start({ images: Array.from({ length: 5 }, () => imageOf(6_000)) }), false],
  ['33,000 other bytes beside them', start({ ...attachments, intent: 'x'.repeat(33_000) }), false],
  ['the longest prompt, in signs of six bytes', start({ prompt: '\u0001'.repeat(64_000) }), true],
  ['a prompt that is no text', start({ prompt: 7 }), false],
  ['another operation of 32,768 bytes', { operation: 'settings.get', input: 'x'.repeat(32_768 - 39) }, true],
  ['another operation of 32,769 bytes', { operation: 'settings.get', input: 'x'.repeat(32_769 - 39) }, false],
  ['nothing', undefined, true],
])('%s: %#', (_, request, valid) => {
  expect(validDesktopRequestSize(request)).toBe(valid);
});
