import { expect, test } from 'vitest';
import { splitTextOnBoundaries } from './split-text.js';

const words = (length: number, at: Record<number, string> = {}) =>
  Array.from({ length }, (_, index) => at[index] ?? 'x').join('');

test.each([
  ['an empty text', '', [0]],
  ['a text that just fits', words(1_600), [0]],
  ['a paragraph', words(2_000, { 1000: '\n', 1001: '\n' }), [0, 1_002]],
  ['a paragraph that ends too early, but a line that does not', words(2_000, { 558: '\n', 559: '\n' }), [0, 560]],
  ['a blank that comes too early', words(3_200, { 700: ' ' }), [0, 1_600]],
  ['a line that comes too early, before a blank', words(2_000, { 399: '\n', 800: ' ' }), [0, 801]],
  ['a character of two units', `${words(1_599)}😀${words(500)}`, [0, 1_599]],
])('cuts at %s', (_case, text, starts) => {
  const chunks = splitTextOnBoundaries(text);
  expect(chunks.map(({ start }) => start)).toEqual(starts);
  expect(chunks.map((chunk) => chunk.text).join('')).toBe(text);
});
