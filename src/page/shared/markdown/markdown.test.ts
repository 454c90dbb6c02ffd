import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import Markdown from 'react-markdown';
import remarkGfm from 'remark-gfm';
import { expect, test, vi } from 'vitest';
import { splitBlocks } from './blocks.js';
import { dropJoiners, easeEmphasis } from './emphasis.js';
import { FormattedText } from './formatted-text.js';
import { GrowingText } from './growing-text.js';
import { GrownText } from './grown-text.js';

vi.mock('./code-block.js', () => ({ CodeBlock: 'pre' }));
vi.mock('./external-link.js', () => ({ ExternalLink: 'a' }));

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
  const source = new GrowingText();
  let shown = '';
  for (let length = 1; length <= answer.length; length++) {
    const text = answer.slice(0, length);
    if (/[a-z]{3}$/.test(text)) continue; // the middle of a word changes nothing
    const words = wordsOf(renderToStaticMarkup(createElement(GrownText, { source, text, isGrowing: true })));
    expect(words.startsWith(shown), `${shown}\n became\n${words}`).toBe(true);
    shown = words;
  }
  const atOnce = createElement(FormattedText, { text: answer, isGrowing: false });
  expect(shown).toBe(wordsOf(renderToStaticMarkup(atOnce)));
});

test('an answer looks the same in parts as in one piece', () => {
  const parts = splitBlocks(answer);
  expect(parts.length).toBeGreaterThan(4);
  expect(parts.join('')).toBe(answer);
  const squeeze = (html: string) => html.replace(/>\s+</g, '><').trim();
  expect(squeeze(parts.map(render).join(''))).toBe(squeeze(render(answer)));
});

test('code is not cut, although a list before it begins with some', () => {
  expect(splitBlocks('- ```\n  a\n  ```\n\n```\nb\n\nc\n```\n')).toEqual([
    '- ```\n  a\n  ```\n\n',
    '```\nb\n\nc\n```\n',
  ]);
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
