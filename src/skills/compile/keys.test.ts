import { expect, test } from 'vitest';
import { slugKey, sourceNavPrefix } from './keys.js';

test.each([
  ['Getting Started!', 'getting-started'],
  ['a'.repeat(49), 'a'.repeat(49)],
  ['a'.repeat(50), expect.stringMatching(/^sec-[0-9a-f]{12}$/)],
  ['安裝', expect.stringMatching(/^sec-[0-9a-f]{12}$/)],
])('the key of %s', (text, key) => {
  expect(slugKey(text, 'sec')).toEqual(key);
});

test('a source gives its name to what is made from it', () => {
  expect(sourceNavPrefix('1B4E28BA-2FA1-11D2-883F-0016D3CCA427')).toBe('src-1b4e28ba2fa1');
  expect(sourceNavPrefix('—')).toMatch(/^src-[0-9a-f]{12}$/);
});
