import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createEditToolDefinition } from './edit.js';
import { testFolder } from './folder.fixture.js';

const edit = (oldText: string, newText: string) => ({ oldText, newText });

test.each([
  ['in one line, with emoji', 'a 😀 b', [edit('😀', '🎉🎉')], 'a 🎉🎉 b'],
  [
    'across Windows line ends',
    '\uFEFFone\r\ntwo\r\nthree\r\n',
    [edit('one\ntwo\n', '1\n2\n')],
    '\uFEFF1\r\n2\r\nthree\r\n',
  ],
  ['between mixed line ends', 'a\r\nb\nc\r\nd', [edit('b\nc', 'B\nC')], 'a\r\nB\r\nC\r\nd'],
  ['several places at once, in any order', 'one two three', [edit('three', '3'), edit('one', 'two')], 'two two 3'],
  ['up to the end', 'keep\nlast', [edit('\nlast', '')], 'keep'],
  ['without reading "$&" as a pattern', 'price', [edit('price', '$& $1')], '$& $1'],
])('replaces %s', async (_name, before, edits, after) => {
  const folder = await testFolder({ file: before });
  await createEditToolDefinition(folder).execute('call', { path: 'file', edits });
  expect(await readFile(join(folder, 'file'), 'utf8')).toBe(after);
});

test.each([
  ['a passage that stands there twice', 'x = 1;\ny\nx = 1;', [edit('x = 1;', '')], /2 times \(lines 1, 3\)/],
  ['a passage that is not there', 'abc', [edit('b', ''), edit('d', '')], /edits\[1\]\.oldText was not found/],
  [
    'retyped white space and quotes',
    'if (a) {\n\tsay("no");\n}',
    [edit('if (a) {\n  say(“no”);', '')],
    /\tsay\("no"\);/,
  ],
  ['overlapping edits', 'abc', [edit('ab', ''), edit('bc', '')], /overlap/],
  ['an empty passage', 'abc', [edit('', 'x')], /empty/],
  ['no change', 'abc', [edit('b', 'b')], /Nothing would change/],
  ['text that is not UTF-8', Buffer.from('caf\xe9 b', 'latin1'), [edit('b', 'c')], /not UTF-8/],
])('refuses %s and changes nothing', async (_name, before, edits, reason) => {
  const folder = await testFolder({ file: before });
  await expect(createEditToolDefinition(folder).execute('call', { path: 'file', edits })).rejects.toThrow(reason);
  expect(await readFile(join(folder, 'file'))).toEqual(Buffer.from(before));
});

test('describes the change as a unified diff', async () => {
  const lines = Array.from({ length: 20 }, (_, index) => `line ${index + 1}`);
  const folder = await testFolder({ file: lines.join('\n') });
  const edits = [edit('line 2\n', ''), edit('line 4\n', 'line 4\nnew\n'), edit('line 20', 'end')];
  const { details } = await createEditToolDefinition(folder).execute('call', { path: 'file', edits });
  expect(details).toEqual({
    diff: [
      '@@ -1,7 +1,7 @@',
      ' line 1',
      '-line 2',
      ' line 3',
      ' line 4',
      '+new',
      ' line 5',
      ' line 6',
      ' line 7',
      '@@ -17,4 +17,4 @@',
      ' line 17',
      ' line 18',
      ' line 19',
      '-line 20',
      '\\ No newline at end of file',
      '+end',
      '\\ No newline at end of file',
    ].join('\n'),
  });
});
