import { expect, test } from 'vitest';
import { ChatFileSchema, ChatFilesSchema, ChatImageSchema, ChatImagesSchema } from './attachments.js';

const png = '\x89PNG\r\n\x1a\n';
const base64 = (start: string, size = start.length) => {
  const bytes = Buffer.alloc(size);
  bytes.write(start, 'latin1');
  return bytes.toString('base64');
};
const image = { name: 'a/b:c', mimeType: 'image/png', data: base64(png) };
const file = { name: 'a.txt', data: base64('a') };
const MiB = 1024 * 1024;

test('an image may have 5 MiB, a file 4', () => {
  ChatImageSchema.parse({ ...image, data: base64(png, 5 * MiB) });
  ChatFileSchema.parse({ ...file, data: base64('', 4 * MiB) });
  for (const more of [1, 2]) {
    const tooLarge = { ...image, data: base64(png, 5 * MiB + more) };
    expect(() => ChatImageSchema.parse(tooLarge)).toThrow('Image exceeds 5 MiB');
    expect(() => ChatFileSchema.parse({ ...file, data: base64('', 4 * MiB + more) })).toThrow('File exceeds 4 MiB');
  }
});

test.each([
  ['image/png', png, true],
  ['image/jpeg', '\xff\xd8\xff\xe0', true],
  ['image/gif', 'GIF87a', true],
  ['image/gif', 'GIF89a', true],
  ['image/webp', 'RIFF\n\0\0\0WEBPVP8 ', true],
  ['image/jpeg', png, false],
  ['image/png', png.slice(0, 7), false],
  ['image/gif', 'GIF88a', false],
  ['image/webp', 'RIFF\n\0\0\0WAVE', false],
])('%s beginning with %j: %s', (mimeType, start, valid) => {
  const parse = () => ChatImageSchema.parse({ ...image, mimeType, data: base64(start) });
  if (valid) parse();
  else expect(parse).toThrow('Image content does not match its format');
});

test.each(['', 'QQ', 'QQ=', 'Q===', '====', 'QQ==QQ==', 'QUI-', 'QUI\n', 'QQ=='.repeat(2), 'Q Q='])(
  'refuses %j as Base64',
  (data) => {
    expect(() => ChatFileSchema.parse({ ...file, data })).toThrow('Invalid file base64');
    expect(() => ChatImageSchema.parse({ ...image, data })).toThrow('Invalid image base64');
  },
);

test('a file is stored under its trimmed name and has a type', () => {
  expect(ChatFileSchema.parse({ ...file, name: ' ..a b. ' })).toEqual({
    name: '..a b.',
    mimeType: 'application/octet-stream',
    data: 'YQ==',
  });
});

test.each(['a/b', 'a\\b', 'a:b', '.', ' .. ', 'a\tb', 'a\0', 'a\u2028/b', '  '])('refuses the file name %j', (name) => {
  expect(() => ChatFileSchema.parse({ ...file, name })).toThrow('name');
});

test('four of each and no more', () => {
  ChatImagesSchema.parse(Array(4).fill(image));
  ChatFilesSchema.parse(Array(4).fill(file));
  expect(() => ChatImagesSchema.parse(Array(5).fill(image))).toThrow('4');
  expect(() => ChatFilesSchema.parse(Array(5).fill(file))).toThrow('4');
});
