import {
  chmod,
  copyFile,
  type FileHandle,
  mkdir,
  mkdtemp,
  open,
  readdir,
  readFile,
  rename,
  rm,
  stat,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { atomicFile, changeMode, copyNewFile, sweepStaged } from './atomic-file.js';

vi.mock('node:fs/promises', { spy: true });

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'atomic-file-'));
});
afterEach(() => rm(folder, { recursive: true }));

test('replaces a file whole and makes it private', async () => {
  const path = join(folder, 'state.json');
  await writeFile(path, 'old and longer', { mode: 0o644 });
  await atomicFile(path, 'new', { durable: true });
  expect(await readFile(path, 'utf8')).toBe('new');
  const isFlushed = expect.objectContaining({ flush: true }); // else a power cut could leave an empty file in its place
  expect(writeFile).toHaveBeenLastCalledWith(expect.any(String), 'new', isFlushed);
  expect((await stat(path)).mode & 0o777).toBe(0o600);
  expect(await readdir(folder)).toEqual(['state.json']);
});

test('a drive that flushes no folders and keeps no modes takes files all the same', async () => {
  const path = join(folder, 'state.json');
  const sync = () => Promise.reject(Object.assign(new Error('fsync'), { code: 'EINVAL' }));
  const handle: Partial<FileHandle> = { sync, close: async () => {} };
  vi.mocked(open).mockResolvedValueOnce(handle as FileHandle);
  vi.mocked(chmod).mockRejectedValueOnce(Object.assign(new Error('chmod'), { code: 'EPERM' }));
  await atomicFile(path, 'new', { durable: true });
  await changeMode(path, 0o700);
  vi.mocked(copyFile).mockRejectedValueOnce(Object.assign(new Error('copyfile'), { code: 'EPERM' }));
  await copyNewFile(path, join(folder, 'copy'));
  expect(await readFile(join(folder, 'copy'), 'utf8')).toBe('new');
});

test('a failure leaves the target and no staged file', async () => {
  await mkdir(join(folder, 'taken', 'by a folder'), { recursive: true });
  await writeFile(join(folder, 'aim'), 'untouched');
  await symlink(join(folder, 'aim'), join(folder, 'link'));
  await expect(atomicFile(join(folder, 'taken'), 'new')).rejects.toThrow();
  await expect(atomicFile(join(folder, 'link'), 'new')).rejects.toMatchObject({ code: 'link' });
  expect(await readFile(join(folder, 'aim'), 'utf8')).toBe('untouched');
  expect((await readdir(folder)).sort()).toEqual(['aim', 'link', 'taken']);
});

test('a sweep takes the leftovers of one file and nothing else', async () => {
  const uuid = '0b0f1f0c-6f5e-4d3c-8a2b-1c0d9e8f7a6b';
  const leftovers = [`.stage-${uuid}`, `state.json.${uuid}.tmp`];
  const kept = ['.stage-notes', `other.json.${uuid}.tmp`, 'state.json', 'state.json.bak.tmp', `state.json.${uuid}`];
  for (const name of [...leftovers, ...kept]) await writeFile(join(folder, name), name);
  await mkdir(join(folder, `.stage-${uuid.replace('0b', '1b')}`));
  await sweepStaged(join(folder, 'state.json'));
  expect((await readdir(folder)).sort()).toEqual([...kept, `.stage-${uuid.replace('0b', '1b')}`].sort());
  await sweepStaged(join(folder, 'no such folder', 'state.json'));
});

test('a sweep leaves what is being written at this moment', async () => {
  const path = join(folder, 'state.json');
  let writing = true;
  const writes = Array.from({ length: 20 }, (_, i) => atomicFile(path, `${i}`.repeat(100_000), { named: true }));
  const written = Promise.all(writes).finally(() => {
    writing = false;
  });
  while (writing) await sweepStaged(path);
  await written;
  expect(await readdir(folder)).toEqual(['state.json']);
});

test('on Windows a target that others hold for a moment is tried again', async () => {
  const path = join(folder, 'state.json');
  const busy = Object.assign(new Error('busy'), { code: 'EBUSY' });
  vi.mocked(rename).mockRejectedValueOnce(busy);
  await expect(atomicFile(path, 'new')).rejects.toBe(busy);

  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  vi.mocked(rename).mockRejectedValueOnce(busy).mockRejectedValueOnce(busy);
  await atomicFile(path, 'new');
  system.mockRestore();
  expect(await readFile(path, 'utf8')).toBe('new');
  expect(await readdir(folder)).toEqual(['state.json']);
});
