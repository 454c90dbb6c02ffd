import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { expect, test } from 'vitest';
import { splitBlocks } from './blocks.js';
import { dropJoiners, easeEmphasis } from './emphasis.js';
import { finishBlock } from './unfinished.js';

const render = (text: string) =>
  renderToStaticMarkup(
    createElement(Markdown, { remarkPlugins: [remarkGfm], rehypePlugins: [dropJoiners], children: easeEmphasis(text) }),
  ).replace(/<link[^>]*>/g, '');
const wordsOf = (html: string) => html.replace(/<[^>]*>/g, '').replace(/\s+/g, '');

const answer = `# The uplink

It drops *every* **38 to 42** minutes, ~~never~~ always near a \`power *budget*\` warning (see [the log](https://a.example/x)).
A snake_case_name, 2 * 3 * 4 and an ![image](https://a.example/a.png) end the line.

1. **First**: look

2. Then:

   \`\`\`sh
   # no heading

   echo "**no emphasis**"
   \`\`\`

- [ ] one
- [x] two
  - three

| Switch | Now |
| --- | --- |
| acc-a1 | **Stable** |
| acc-b2 | Unstable |

~~~
| no | table |

~~~

Text
---
**注意：**請檢查。
`;

test('what has been shown of an answer stays as it is while the rest arrives', () => {
  let shown = '';
  const rendered = new Map<string, string>();
  for (let length = 1; length <= answer.length; length++) {
    if (/[a-z]{3}$/.test(answer.slice(0, length))) continue; // the middle of a word changes nothing
    const parts = splitBlocks(answer.slice(0, length));
    const last = finishBlock(parts.pop() ?? '');
    for (const part of parts) if (!rendered.has(part)) rendered.set(part, wordsOf(render(part)));
    const words = parts.map((part) => rendered.get(part)).join('') + wordsOf(render(last));
    expect(words.startsWith(shown), `${shown}\n became\n${words}`).toBe(true);
    shown = words;
  }
  expect(shown).toBe(wordsOf(render(answer)));
});

test('an answer looks the same in parts as in one piece', () => {
  const parts = splitBlocks(answer);
  expect(parts.length).toBeGreaterThan(4);
  expect(parts.join('')).toBe(answer);
  const squeeze = (html: string) => html.replace(/>\s+</g, '><').trim();
  expect(squeeze(parts.map(render).join(''))).toBe(squeeze(render(answer)));
});

test('a link that is defined elsewhere in the text is found', () => {
  expect(splitBlocks('See [a].\n\nMore.\n\n[a]: https://a.example')).toHaveLength(1);
});

test.each([
  ['**注意：**請', '<strong>注意：</strong>請'],
  ['請**「看」**這', '請<strong>「看」</strong>這'],
  ['`**a:**b`', '<code>**a:**b</code>'],
])('%s is emphasised between Chinese characters, and only where it is no code', (text, html) => {
  expect(render(text)).toBe(`<p>${html}</p>`);
});
