import { expect, test } from 'vitest';
import { pageText } from './page-text.js';

test.each([
  [
    '<p title="a">1 < 2,\n prompts <= 200K: $1</p><SCRIPT >$2</script ><!-- $3 > --><br/>$4',
    '1 < 2, prompts <= 200K: $1 $4',
  ],
  ['$1<script>$2', '$1'],
  ['<'.repeat(1_000_000), '<'.repeat(1_000_000)],
  ['<a'.repeat(1_000_000), ''],
  ['<script></script '.repeat(200_000), ''],
])('of a page only its words count, and a broken one takes no longer: %#', (page, words) => {
  expect(pageText(page) === words).toBe(true);
});
