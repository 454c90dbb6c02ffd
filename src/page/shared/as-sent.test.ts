import { expect, test } from 'vitest';
import { asSent } from './as-sent.js';

test('a text that would read "pay 100" is shown as it is', () => {
  expect(asSent('pay \u202e001\u202c, שלום')).toBe('pay [U+202E]001\u202c, שלום');
});
