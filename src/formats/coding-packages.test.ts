import { execFileSync } from 'node:child_process';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../skills/folder.fixture.js';
import { folderOf } from '../skills/skills.fixture.js';
import { codingPackage, useCodingPackage } from './coding-packages.js';

test('a package is installed with its first use, and again only when that was cut short', async () => {
  const repository = await folderOf({ 'extensions/tea.js': 'export default () => {};' });
  const git = (...args: string[]) => execFileSync('git', args, { cwd: repository });
  git('init', '-q');
  git('add', '.');
  git('-c', 'user.name=a', '-c', 'user.email=a@b', 'commit', '-qm', 'Begin');

  const agent = await testFolder();
  const source = `git:${repository}`;
  const find = () => codingPackage(agent, '/project', source);
  expect(await find()).toBeUndefined();
  const path = await useCodingPackage(agent, '/project', source);
  expect(path).toBe(await find());
  await writeFile(join(path, 'kept'), '');
  await useCodingPackage(agent, '/project', source);
  await rm(join(path, 'kept'));

  await rm(join(path, '..', 'installed.txt'));
  expect(await useCodingPackage(agent, '/project', source)).toBe(path);
  expect(await codingPackage(agent, '/project', 'pack')).toBe('/project/pack');
});
