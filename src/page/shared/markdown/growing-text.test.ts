import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { FormattedText } from './formatted-text.js';
import { GrowingText } from './growing-text.js';
import { GrownText } from './grown-text.js';

vi.mock('./code-block.js', () => ({ CodeBlock: 'pre' }));
vi.mock('./external-link.js', () => ({ ExternalLink: 'a' }));

/** What models write, and how it can fall apart. */
const pieces = `A **strong** and \`coded\` word.|Two lines
of text|# Heading|Heading
===|Sub
---|---|***|- one|- two|* star|+ plus|-|- [ ] task|- [x] done|  - nested|  more of it|- a

  b|- a
- b

- c|1. first|2. second|3) third|10. tenth|   - under|   text under|> quote|> - in quote|>|\`\`\`js
const a = 1;|\`\`\`|~~~|See [a] and [b][a].|[a]: https://a.example|[b]: <https://b.example> "title"|[a]: https://other.example|"a late title"|A note[^1] and[^n].|[^1]: The note|[^n]: Another|<div>html</div>|<!-- c|-->|https://auto.example|**注意：**請|half **strong||| `.split(
  '|',
);
const tables = ['| a | b |\n| --- | :-: |', '| 1 | **2** |', '| `x` | y | z |', '| only |', 'a | b', '--- | ---'];

/** The same numbers each time. */
function chance(seed: number) {
  let state = seed;
  return (below: number): number => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
}

const squeezed = (html: string) =>
  html
    .replace(/<link[^>]*>/g, '')
    .replace(/\s*(<[^>]*>)\s*/g, '$1')
    .trim();

test.each(Array.from({ length: 200 }, (_, index) => index + 1))('text %d looks the same at once and grown', (seed) => {
  const random = chance(seed);
  const all = [...pieces, ...tables, ...tables];
  const parts = Array.from({ length: 2 + random(12) }, () => `${all[random(all.length)]}${random(4) ? '\n' : '\n\n'}`);
  const text = parts.join('');
  const source = new GrowingText();
  const draw = (end: number) => {
    const props = { source, text: text.slice(0, end), isGrowing: end < text.length };
    return squeezed(renderToStaticMarkup(createElement(GrownText, props)));
  };
  for (let end = random(20); end < text.length; end += 1 + random(25)) draw(end);
  const atOnce = renderToStaticMarkup(createElement(FormattedText, { text, isGrowing: false }));
  expect(draw(text.length), text).toBe(squeezed(atOnce));
});

test.each([
  ['blocks', (n: number) => `Paragraph ${n}\n\n`],
  ['items', (n: number) => `- Item ${n}\n`],
  ['rows', (n: number) => `${n ? '' : '| a |\n| - |\n'}| ${n} |\n`],
])('finished %s are not parsed again', (_, line) => {
  const text = Array.from({ length: 50 }, (__, n) => line(n)).join('');
  const source = new GrowingText();
  const known = new Set(source.read(text, true).flat());
  const added = source.read(`${text}${line(50)}${line(51)}`, true).flat();
  expect(added.filter((part) => !known.has(part)).length).toBeLessThan(4);
  expect(added.flatMap(({ children = [] }) => children).length).toBeGreaterThan(50);
});
