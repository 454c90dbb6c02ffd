import { mkdir, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from './folder.fixture.js';
import { findGitBash, findOnPath } from './windows-programs.js';

test('programs are found in the folders of the search path, and in no other', async () => {
  const folder = await testFolder();
  const file = async (...path: string[]) => {
    await mkdir(dirname(join(folder, ...path)), { recursive: true });
    await writeFile(join(folder, ...path), '');
    return join(folder, ...path);
  };
  const script = await file('node js', 'npx.cmd');
  await file('node js', 'npx'); // for other shells
  await file('git', 'cmd', 'git.exe');
  const bash = await file('git', 'bin', 'bash.exe');
  const PATH = ['.', join(folder, 'missing'), `"${join(folder, 'node js')}"`, join(folder, 'git', 'cmd')].join(';');

  expect(findOnPath('npx', { PATH })).toBe(script);
  expect(findOnPath('npx.cmd', { Path: PATH })).toBe(script); // as Windows writes it
  expect(findOnPath('package.json', { PATH })).toBeUndefined(); // there is one in the current folder
  expect(findGitBash({ PATH })).toBe(bash);
  expect(() => findGitBash({ PATH: folder, ProgramFiles: folder })).toThrow('Git for Windows');
});
