import { expect, test } from 'vitest';
import { parseGuidance, promptId, rankPrompts } from './guidance-document.js';

const category = (title: string, prompts: string[]) =>
  `${title}:\n  items:\n${prompts.map((prompt) => `    - prompt: ${prompt}\n`).join('')}`;
const numbered = (from: number, count: number) => Array.from({ length: count }, (_, i) => `p${from + i}`);
const categories = (count: number, prompts: number) =>
  Array.from({ length: count }, (_, i) => category(`c${i}`, numbered(i * prompts, prompts))).join('');

test('reads categories, fills in icons and ids, and puts numbers first', () => {
  const groups = parseGuidance(`
" Create Agents ":
  icon: bot
  items: [{ id: own, title: " Own ", prompt: " Start with my task " }]
__proto__: &anchor
  items: [{ prompt: " Plan my week " }]
2024: { items: [{ prompt: Look back }] }
7: { items: [{ prompt: Count }] }
`);
  expect(groups.map(({ title }) => title)).toEqual(['7', '2024', 'Create Agents', '__proto__']);
  expect(JSON.stringify(groups.slice(2))).toBe(
    JSON.stringify([
      {
        title: 'Create Agents',
        icon: 'bot',
        items: [{ id: 'own', title: 'Own', prompt: 'Start with my task', icon: 'bot' }],
      },
      {
        title: '__proto__',
        icon: 'message-square',
        items: [{ id: 'prompt-d633ee54', prompt: 'Plan my week', icon: 'message-square' }],
      },
    ]),
  );
});

test.each([
  ['eight categories of three', categories(8, 3)],
  ['a menu that was emptied', '{}'],
])('accepts %s', (_, source) => {
  parseGuidance(source);
});

const invalid = 'Invalid prompt YAML.';
const tooMany = 'Use at most 8 categories and 24 prompts, with unique IDs.';
test.each<[string, string, string | undefined]>([
  ['nothing', '', undefined],
  ['a list', '- [A, { items: [{ prompt: x }] }]', undefined],
  ['a category without prompts', 'A: { items: [] }', undefined],
  ['a foreign key in a category', 'A: { description: x, items: [{ prompt: x }] }', 'description'],
  ['a foreign key in a prompt', 'A: { items: [{ prompt: x, icon: bot }] }', 'icon'],
  ['a title of 161 units', category('a'.repeat(161), ['x']), '160'],
  ['an alias, though it would fit', 'A: &a { items: [{ prompt: x }] }\nB: *a', 'Alias'],
  ['a category twice', category('A', ['x']) + category('"A"', ['y']), invalid],
  ['a number and a text that read the same', category('1', ['x']) + category('"1"', ['y']), invalid],
  ['a key twice further in', 'A: { items: [{ prompt: x, prompt: y }] }', invalid],
  ['a second document', `${category('A', ['x'])}---\n${category('B', ['y'])}`, invalid],
  ['nine categories', categories(9, 1), tooMany],
  ['25 prompts', categories(1, 24) + category('more', ['x']), tooMany],
  ['one prompt twice', category('A', ['x']) + category('B', ['x']), tooMany],
  [
    'the id that another prompt is given',
    `A: { items: [{ prompt: abc }, { id: prompt-1a47e90b, prompt: x }] }`,
    tooMany,
  ],
  ['65,537 units', `#${'a'.repeat(65_536)}`, 'Prompt YAML is too large.'],
])('refuses %s', (_, source, reason) => {
  expect(() => parseGuidance(source)).toThrow(reason);
});

test('the result takes 6,800 bytes at most', () => {
  const source = (length: number) =>
    `A: { items: [{ id: a, prompt: ${'ä'.repeat(1_700)} }, { id: b, prompt: ${'b'.repeat(length)} }] }`;
  const room = 6_800 - Buffer.byteLength(JSON.stringify(parseGuidance(source(1)))) + 1;
  parseGuidance(source(room));
  expect(() => parseGuidance(source(room + 1))).toThrow('Prompt content exceeds the guidance response budget.');
});

test('a prompt id is a hash over code points', () => {
  expect(['abc', 'é'].map(promptId)).toEqual(['prompt-1a47e90b', 'prompt-6c0b6c44']);
  // FNV-1a by hand: the surrogate pair enters as the one number 0x1f600.
  const hash = BigInt.asUintN(32, (2_166_136_261n ^ 0x1f600n) * 16_777_619n);
  expect(promptId('😀')).toBe(`prompt-${hash.toString(16)}`);
});

test('ranks by use, then by place in the menu', () => {
  const groups = parseGuidance(
    'A: { items: [{ id: constructor, prompt: a }, { id: b, prompt: b }] }\nB: { items: [{ id: c, prompt: c }] }',
  );
  expect(rankPrompts(groups)).toEqual(['constructor', 'b']);
  expect(rankPrompts(groups, { b: 3, c: 3, gone: 9 })).toEqual(['b', 'c']);
  expect(rankPrompts([])).toEqual([]);
});
