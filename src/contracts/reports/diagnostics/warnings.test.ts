import { expect, test } from 'vitest';
import { clip, finalize, visualWidth } from './warnings.js';

test.each([
  ['中文a', 5],
  ['\u303F', 1],
  ['\u{1F600}', 2],
  ['\u{10348}e\u0301\n', 4],
  ['ｱ ！ᄀ', 6],
  ['', 0],
])('%j fills %i columns', (text, width) => {
  expect(visualWidth(text)).toBe(width);
});

test('quotes are short and of one line', () => {
  expect(clip('  a \n  b  ')).toBe('a b');
  expect(clip('a'.repeat(18))).toBe('a'.repeat(18));
  expect(clip('a'.repeat(19))).toBe(`${'a'.repeat(17)}…`);
  expect(clip(`${'a'.repeat(16)}😀😀`)).toBe(`${'a'.repeat(16)}…`);
});

test('eight warnings are enough, and none is long', () => {
  const { status, warnings } = finalize(Array(10).fill('a'.repeat(241)));
  expect(status).toBe('needs_polish');
  expect(warnings).toEqual(Array(8).fill(`${'a'.repeat(237)}...`));
  expect(finalize([])).toEqual({ status: 'good', warnings: [] });
});
