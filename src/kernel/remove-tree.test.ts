import { chmod, mkdir, mkdtemp, readdir, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { removeTree } from './remove-tree.js';

test('removes folders that refuse it, and nothing behind a link', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'remove-tree-'));
  await mkdir(join(folder, 'kept'));
  await writeFile(join(folder, 'kept', 'file'), '');
  await mkdir(join(folder, 'cache', 'module', 'v1'), { recursive: true });
  await writeFile(join(folder, 'cache', 'module', 'v1', 'file'), '');
  await symlink(join(folder, 'kept'), join(folder, 'cache', 'module', 'link'));
  for (const closed of ['cache/module/v1', 'cache/module', 'cache']) await chmod(join(folder, closed), 0o500);
  await removeTree(join(folder, 'cache'));
  await removeTree(join(folder, 'cache'));
  expect(await readdir(folder, { recursive: true })).toEqual(['kept', join('kept', 'file')]);
  await rm(folder, { recursive: true });
});
