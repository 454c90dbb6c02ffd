import { expect, test } from 'vitest';
import { isTooDeep } from './depth.js';
import { finishBlock } from './unfinished.js';

/** Lists, each in the one before. */
const lists = (count: number) => Array.from({ length: count }, (_, depth) => `${'  '.repeat(depth)}- x`).join('\n');

test.each([
  ['lists in one line', `${'- '.repeat(2_000)}x`],
  ['lists below each other', lists(2_000)],
  ['quotes', `${'>'.repeat(4_000)}x`],
  ['open emphasis', '*a '.repeat(3_000)],
  ['emphasis in emphasis', `${'*a _b '.repeat(500)}${'b_ a* '.repeat(500)}`],
  ['a row of tildes in a text', `a${'~'.repeat(100_000)}b`],
  ['links in links', `${'['.repeat(500)}a${'](b)'.repeat(500)}`],
])('%s are too deep', (_, text) => {
  expect(isTooDeep(text)).toBe(true);
});

test.each([
  ['a long list with emphasis', '- **a** _b_ [c](d)\n  * `*e`\n'.repeat(400)],
  ['code that looks like emphasis', `- x\n\n  \`\`\`c\n${'  char *a\n'.repeat(400)}  \`\`\`\n`],
  ['a table', `| a | b |\n| - | - |\n${'| *.ts | 2 * 3 |\n'.repeat(400)}`],
  ['a form', `Name: ${'_'.repeat(200)}`],
  ['names and products', 'a_b_c 2*3*4 and 5 * 6, '.repeat(200)],
  ['forty lists in each other', lists(40)],
])('%s is not', (_, text) => {
  expect(isTooDeep(text)).toBe(false);
});

test.each([
  ['blank lines', `x${'\n'.repeat(30_000)}x`],
  ['blanks', `${' '.repeat(50_000)}x`],
  ['underscores', `Name: ${'_'.repeat(50_000)} x`],
])('a growing text with thousands of %s holds nobody up', (_, text) => {
  const start = performance.now();
  finishBlock(text);
  expect(performance.now() - start).toBeLessThan(1_000);
});
