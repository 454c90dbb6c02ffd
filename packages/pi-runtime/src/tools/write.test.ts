import { chmod, lstat, readdir, readFile, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from './folder.fixture.js';
import { createWriteToolDefinition } from './write.js';

test('creates folders, and keeps the mode and the links of what it replaces', async () => {
  const folder = await testFolder({ 'run.sh': 'old' });
  await chmod(join(folder, 'run.sh'), 0o775);
  await symlink('run.sh', join(folder, 'link'));
  const write = createWriteToolDefinition(folder);
  await write.execute('call', { path: 'a/b/new.txt', content: 'text' });
  await write.execute('call', { path: 'link', content: 'new' });

  expect(await readFile(join(folder, 'a/b/new.txt'), 'utf8')).toBe('text');
  expect(await readFile(join(folder, 'run.sh'), 'utf8')).toBe('new');
  expect((await stat(join(folder, 'run.sh'))).mode & 0o777).toBe(0o775);
  expect((await lstat(join(folder, 'link'))).isSymbolicLink()).toBe(true);
  expect(await readdir(folder)).toEqual(['a', 'link', 'run.sh']);
});

test('does not put a file in place of a device', async () => {
  await expect(createWriteToolDefinition('/').execute('call', { path: '/dev/null', content: '' })).rejects.toThrow(
    /not a regular file/,
  );
  expect((await stat('/dev/null')).isCharacterDevice()).toBe(true);
});
