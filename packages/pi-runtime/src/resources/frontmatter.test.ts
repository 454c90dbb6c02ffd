import { expect, test } from 'vitest';
import { parseFrontmatter } from './frontmatter.js';

test.each([
  ['---\nname: a\n---\nbody\n', { name: 'a' }, 'body\n'],
  ['\uFEFF---\r\nname: "ä: b"\r\n---\r\nbody\r\n', { name: 'ä: b' }, 'body\r\n'],
  ['---\n---\nbody', {}, 'body'],
  ['---\nname: a\n---', { name: 'a' }, ''],
  ['# Title\n---\nname: a\n---\n', {}, '# Title\n---\nname: a\n---\n'],
  ['---\nnever closed', {}, '---\nnever closed'],
])('reads %j', (text, frontmatter, body) => {
  expect(parseFrontmatter(text)).toEqual({ frontmatter, body });
});

test.each([
  ['---\nname: a\ndescription: Use when: asked\n---\n', /line 3: .*needs quotes/],
  ['---\na: 1\na: 2\n---\n', /line 3: .*unique/],
  ['---\na: &x [1]\nb: [*x, *x]\n---\n', /line 3: aliases/],
  ['---\n- a\n---\n', /line 2: expected/],
])('refuses %j and names the line', (text, reason) => {
  expect(() => parseFrontmatter(text)).toThrow(reason);
});

test('a head that would take minutes to read is refused at once', () => {
  const keys = Array.from({ length: 10_000 }, (_, index) => `k${index}: 1`);
  expect(() => parseFrontmatter(`---\n---x: 1\n${keys.join('\n')}\n---\n`)).toThrow('more than 16 KiB');
});
