import { expect, test } from 'vitest';
import { findQuoteInSource } from './citation.js';

const source = `first line\nthe second line ${'.'.repeat(300)}\n`;

test.each([
  ['the whole line of a text', ['', undefined, 'missing', 'second'], 0, 11],
  ['a text at the very beginning', ['first'], 0, 0],
  ['the given place otherwise', ['missing'], 20, 20],
  ['the last place of the text at most', [], 5_000, source.length - 1],
])('cites %s', (_case, candidates, otherwise, start) => {
  const citation = findQuoteInSource(source, candidates, otherwise);
  expect(citation.start).toBe(start);
  expect(source.slice(start).startsWith(citation.quote)).toBe(true);
  expect(citation.quote.length).toBeLessThanOrEqual(240);
});
