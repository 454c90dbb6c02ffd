import { expect, test } from 'vitest';
import { quotesClause } from './quotation.js';

const message =
  'Hello! Please remember: always use 2.5 cm, and\nnever tabs.\n以後報告都用 HTML，好嗎？謝謝,我們開會用 PDF,可以嗎\nDon’t use red.\n- Write in German — briefly';

test.each([
  ['always use 2.5 cm', true],
  ['Please remember: always use 2.5 cm, and', true],
  ['never  tabs.', true],
  ['以後報告都用 HTML', true],
  ['以後報告都用 HTML，好嗎？', true],
  ['我們開會用 PDF', true],
  ["Don't use red", true],
  ['Write in German', true],
  ['e', false],
  ['always use 2', false],
  ['use 2.5 cm', false],
  ['報告都用 HTML', false],
  ['Please remember: never tabs', false],
  ['…', false],
])('%s: %s', (quotation, isClause) => {
  expect(quotesClause(message, quotation)).toBe(isClause);
});
