import { expect, test } from 'vitest';
import { cutText } from './text.js';

test.each([
  ['ab😀c', { units: 3 }, 'ab'],
  ['ab😀c', { units: 4 }, 'ab😀'],
  ['ab', { units: 3 }, 'ab'],
  ['a😀b😀', { characters: 3 }, 'a😀b'],
  ['aé漢😀', { bytes: 9 }, 'aé漢'],
  ['aé漢😀', { bytes: 10 }, 'aé漢😀'],
  ['aé漢😀', { units: 2, bytes: 10 }, 'aé'],
  ['aaa', { bytes: 0 }, ''],
])('%s within %o is %s', (text, limit, kept) => {
  expect(cutText(text, limit)).toBe(kept);
});

test('counts every character as JSON writes it', () => {
  const text = '"\\\b\t\n\v\f\r\0/\x7f é漢\u2028😀\ud800a\udc00';
  for (let end = 0; end < text.length; end++) {
    const kept = cutText(text, { jsonBytes: end + 2 });
    const next = String.fromCodePoint(text.codePointAt(kept.length) ?? 0);
    expect(Buffer.byteLength(JSON.stringify(kept))).toBeLessThanOrEqual(end + 2);
    expect(Buffer.byteLength(JSON.stringify(kept + next))).toBeGreaterThan(end + 2);
  }
});
