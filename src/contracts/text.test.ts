import { expect, test } from 'vitest';
import { z } from 'zod';
import { text, trimmedText } from './text.js';

test.each([
  ['', false],
  ['a', true],
  ['abcd', true],
  ['abcde', false],
  ['😀😀', true],
  ['😀😀😀', false],
  [' abc ', false],
])('%j has 1 to 4 units: %s', (value, fits) => {
  expect(text(1, 4).safeParse(value).success).toBe(fits);
});

test('blanks around a trimmed text do not count', () => {
  expect(trimmedText(1, 4).parse('\n abcd ')).toBe('abcd');
  expect(trimmedText(1, 4).safeParse('  ').success).toBe(false);
});

test('the limits are published, whatever is added', () => {
  const name = trimmedText(1, 4).regex(/a/).describe('A name.').optional();
  expect(z.toJSONSchema(z.strictObject({ name })).properties).toEqual({
    name: { type: 'string', minLength: 1, maxLength: 4, pattern: 'a', description: 'A name.' },
  });
  expect(z.toJSONSchema(text(0, 4))).not.toHaveProperty('minLength');
});
