import { mkdir, mkdtemp, readdir, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { managedPath } from './managed-path.js';
import { textFile } from './text-file.js';

let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'managed-path-'));
});
afterEach(() => rm(root, { recursive: true }));
const refusal = (detail: string) => ({ code: 'AGENT_INVALID', message: detail });

test('makes the folders on the way, never the last segment, and nothing unless asked', async () => {
  expect(await managedPath(root, 'skills/mail/SKILL.md')).toBe(join(root, 'skills', 'mail', 'SKILL.md'));
  expect(await readdir(root)).toEqual([]);
  const paths = await Promise.all(['a.md', 'b.md'].map((name) => managedPath(root, `skills/mail/${name}`, true)));
  expect(paths[1]).toBe(join(root, 'skills', 'mail', 'b.md'));
  expect(await readdir(join(root, 'skills', 'mail'))).toEqual([]);
  expect((await stat(join(root, 'skills'))).mode & 0o777).toBe(0o700);
});

test.each(['', '/a', 'a//b', 'a/', '.', 'a/../b', 'a\\b', 'C:x', 'a/b\tc', 'a\nb', 'a\0'])(
  'refuses %j',
  async (path) => {
    await expect(managedPath(root, path, true)).rejects.toMatchObject(refusal('Invalid managed resource path.'));
    expect(await readdir(root)).toEqual([]);
  },
);

test('refuses a link at every segment, and a file on the way', async () => {
  await mkdir(join(root, 'a', 'b'), { recursive: true });
  await writeFile(join(root, 'a', 'b', 'file'), '');
  await symlink(join(root, 'a'), join(root, 'first'));
  await symlink(join(root, 'a', 'b'), join(root, 'a', 'second'));
  await symlink(join(root, 'a', 'b', 'file'), join(root, 'a', 'b', 'last'));
  await symlink(join(root, 'nowhere'), join(root, 'a', 'b', 'dangling'));
  for (const path of ['first/b/file', 'a/second/file', 'a/b/last', 'a/b/dangling', 'a/b/file/below']) {
    const detail = 'Managed resources cannot traverse symbolic links or non-directories.';
    await expect(managedPath(root, path, true), path).rejects.toMatchObject(refusal(detail));
  }
  expect(await managedPath(root, 'a/b/file')).toBe(join(root, 'a', 'b', 'file'));
});

test('reads a text up to its cap, and only from a regular file', async () => {
  const path = join(root, 'notes.md');
  expect(await textFile(path)).toBeNull();
  await writeFile(path, Buffer.from([0xef, 0xbb, 0xbf, 0x61, 0xff]));
  expect(await textFile(path, 5)).toBe('\ufeffa\ufffd');
  await symlink(path, join(root, 'link'));
  for (const refused of [() => textFile(path, 4), () => textFile(root), () => textFile(join(root, 'link'))]) {
    await expect(refused()).rejects.toMatchObject(refusal('Expected a regular resource file no larger than 1 MiB.'));
  }
});
