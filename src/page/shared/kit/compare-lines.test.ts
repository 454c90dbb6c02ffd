import { expect, test } from 'vitest';
import { compareLines, foldLines } from './compare-lines.js';

const signs = { same: ' ', added: '+', removed: '-' };
const shown = (before: string, after: string) =>
  compareLines(before, after).map(({ change, text }) => `${signs[change]}${text}`);

test.each<[string, string, string, string[]]>([
  ['equal texts', 'a\nb\n', 'a\nb', [' a', ' b']],
  ['a changed line', 'a\nb\nc', 'a\nB\nc', [' a', '-b', '+B', ' c']],
  ['a new file', '', 'a\nb', ['+a', '+b']],
  ['a removed file', 'a\r\nb\r\n', '', ['-a', '-b']],
  ['a line of several equal ones', 'a\na\na', 'a\na', [' a', ' a', '-a']],
  ['a moved line', 'a\nb\nc\nd', 'b\nc\na\nd', ['-a', ' b', ' c', '+a', ' d']],
  ['empty lines', 'a\n\nb', 'a\nb\n\n', [' a', '-', ' b', '+']],
])('%s', (_, before, after, lines) => {
  expect(shown(before, after)).toEqual(lines);
});

test('only the surroundings of a change are kept', () => {
  const before = Array.from({ length: 20 }, (_, n) => `${n}`);
  const folded = foldLines(compareLines(before.join('\n'), before.with(10, 'x').join('\n')));
  expect(folded.map((line) => (typeof line === 'number' ? line : line.text))).toEqual([
    7,
    '7',
    '8',
    '9',
    '10',
    'x',
    '11',
    '12',
    '13',
    6,
  ]);
});
