import { expect, test } from 'vitest';
import { isTooDeepHtml } from './html-depth.js';

test.each([
  ['elements in each other', '<div>'.repeat(600), true],
  ['other elements in each other', '<table><tr><td>'.repeat(600), true],
  ['elements side by side', '<div><b>x</b></div>'.repeat(10_000), false],
  ['paragraphs without an end', '<p>x<br><li>y<img src="a">'.repeat(10_000), false],
  ['a program', `<script>${'a<b;'.repeat(10_000)}</script><!--${'<i>'.repeat(600)}-->`, false],
  ['a program without an end', '<script>'.repeat(30_000), false],
])('of %s it knows whether they can be drawn', (_what, html, isDeep) => {
  expect(isTooDeepHtml(html)).toBe(isDeep);
});
