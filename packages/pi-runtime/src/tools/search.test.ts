import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createFindToolDefinition } from './find.js';
import { testFolder, textOf } from './folder.fixture.js';
import { globMatcher } from './glob.js';
import { createGrepToolDefinition } from './grep.js';
import { createLsToolDefinition } from './ls.js';

const project = () =>
  testFolder({
    '.git/config': 'needle',
    '.gitignore': '*.log\n/dist/\n!keep.log\n# comment\n[\n',
    'node_modules/it/index.ts': 'needle',
    'dist/out.ts': 'needle',
    'src/dist/in.ts': 'needle',
    'src/a.ts': 'first\r\nneedle (1)\r\nlast\r\n',
    'src/.gitignore': 'b.ts',
    'src/b.ts': 'needle',
    'src/deep/b.ts': 'needle',
    'noise.log': 'needle',
    'keep.log': 'Needle',
    'image.bin': new Uint8Array([0, 1, 2]),
  });

test.each([
  ['*.ts', ['a.ts', 'x/b.ts'], ['b.tsx']],
  ['src/**/*.{ts,tsx}', ['src/a.ts', 'src/x/y/b.tsx'], ['a.ts', 'x/src/a.ts']],
  ['[!a-c]?.md', ['dx.md'], ['ax.md', 'd/.md']],
  ['a{b', ['a{b'], ['ab']],
  [`${'*a'.repeat(30)}b`, [], ['a'.repeat(5000)]],
  ['*über*AM*', ['u\u0308ber 9.41\u202fAM.png'], ['uber 9.41 AM.png']],
])('the pattern %s finds what it should', (pattern, found, others) => {
  const matches = globMatcher(pattern);
  expect([...found, ...others].filter(matches)).toEqual(found);
});

test('find passes over what the project ignores, unless it is sent there', async () => {
  const folder = await project();
  await symlink(folder, join(folder, 'circle'));
  const find = createFindToolDefinition(folder);
  expect(await textOf(find, { pattern: '*.{ts,log}' })).toBe('keep.log\nsrc/a.ts\nsrc/dist/in.ts');
  expect(await textOf(find, { pattern: '*.ts', path: 'dist' })).toBe('dist/out.ts');
  expect(await textOf(find, { pattern: '*', path: 'src', limit: 1 })).toMatch(/^src\/\.gitignore\n\n\[.*more than 1/);
  await expect(textOf(find, { pattern: '*', path: 'nowhere' })).rejects.toThrow('nowhere does not exist.');
});

test('ls is in a stable order and tells folders from files', async () => {
  const ls = createLsToolDefinition(await testFolder({ 'b/x': '', a: '', B: '', '.c': '' }));
  expect(await textOf(ls, {})).toBe('.c\nB\na\nb/');
  expect(await textOf(ls, { limit: 1 })).toMatch(/^\.c\n\n\[1 of 4 entries/);
  await expect(textOf(ls, { path: 'a' })).rejects.toThrow(/Read it with read/);
});

test.each([
  [{ pattern: 'needle \\(\\d\\)$' }, 'src/a.ts:2: needle (1)'],
  [{ pattern: 'NEEDLE (1)', literal: true, ignoreCase: true }, 'src/a.ts:2: needle (1)'],
  [{ pattern: 'needle', path: 'src/a.ts', context: 1 }, 'src/a.ts-1- first\nsrc/a.ts:2: needle (1)\nsrc/a.ts-3- last'],
  [{ pattern: 'needle', ignoreCase: true, glob: '*.log' }, 'keep.log:1: Needle'],
  [{ pattern: 'needle', path: 'node_modules' }, 'node_modules/it/index.ts:1: needle'],
  [{ pattern: 'absent' }, 'No matches found.'],
])('grep with %o', async (args, expected) => {
  expect(await textOf(createGrepToolDefinition(await project()), args)).toBe(expected);
});

test('grep stops at its limit and shows of a long line the part around the match', async () => {
  const line = `${'x'.repeat(40_000)} needle ${'y'.repeat(40_000)}`;
  const grep = createGrepToolDefinition(await testFolder({ 'min.js': `${line}\n${line}\nneedle\n` }));
  const text = await textOf(grep, { pattern: 'needle', limit: 2 });
  expect(text).toMatch(/^min\.js:1: …x+ needle y+…\nmin\.js:2: …x+ needle y+…\n\n\[There are more matches/);
  expect(text.length).toBeLessThan(1500);
});

test('no expression makes grep hang', async () => {
  const grep = createGrepToolDefinition(await testFolder({ file: `${'a'.repeat(100_000)}!` }));
  expect(await textOf(grep, { pattern: '^(a+)+$' })).toBe('No matches found.');
  await expect(textOf(grep, { pattern: '(a{1,30}){1,30}' })).rejects.toThrow(/too large/);
  await expect(textOf(grep, { pattern: 'a(?=b)' })).rejects.toThrow(/Lookahead .* not supported/);
});

test('a search ends when the caller does', async () => {
  const stop = new AbortController();
  const grep = createGrepToolDefinition('/', {
    operations: {
      exists: async () => true,
      readFile: async () => Buffer.from('text'),
      async *files() {
        for (let count = 0; ; count += 1) {
          if (count === 100) stop.abort(new Error('stopped'));
          yield `/${count}`;
        }
      },
    },
  });
  await expect(textOf(grep, { pattern: 'x' }, stop.signal)).rejects.toThrow('stopped');
});
