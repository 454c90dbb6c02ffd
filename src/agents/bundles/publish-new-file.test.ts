import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { publishNewFile } from './publish-new-file.js';

const withoutLinks = async () => {
  throw Object.assign(new Error('operation not permitted'), { code: 'EPERM' });
};

test.each([
  ['with hard links', undefined],
  ['without them, as most memory sticks are', withoutLinks],
])('a finished file gets a free name, and takes no other, on a disk %s', async (_, makeLink) => {
  const folder = await mkdtemp(join(tmpdir(), 'publish-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [staged, path, taken] = ['staged', 'new', 'taken'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  await writeFile(staged, 'whole');
  await writeFile(taken, 'mine');
  await expect(publishNewFile(staged, taken, makeLink)).rejects.toMatchObject({ code: 'EEXIST' });
  expect(await readFile(taken, 'utf8')).toBe('mine');
  await publishNewFile(staged, path, makeLink);
  expect(await readFile(path, 'utf8')).toBe('whole');
  await rm(staged, { force: true });
  expect((await readdir(folder)).sort()).toEqual(['new', 'taken']);
});
