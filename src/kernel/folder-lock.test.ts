import { cp, mkdir, mkdtemp, type open, rename, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { lockFolder } from './folder-lock.js';

async function folders() {
  const root = await mkdtemp(join(tmpdir(), 'lock-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const [first, moved, copy] = ['first', 'moved', 'copy'].map((name) => join(root, name)) as [string, string, string];
  await mkdir(first);
  return { first, moved, copy };
}

test('a locked folder stays locked when it is moved, and its copy is free', async () => {
  const { first, moved, copy } = await folders();
  const unlock = await lockFolder(first);
  expect(unlock).toBeDefined();
  expect(await lockFolder(first)).toBeUndefined();
  await cp(first, copy, { recursive: true });
  const unlockCopy = await lockFolder(copy);
  expect(unlockCopy).toBeDefined();
  await rename(first, moved);
  expect(await lockFolder(moved)).toBeUndefined();
  await unlock?.();
  await (await lockFolder(moved))?.();
  await unlockCopy?.();
});

/** As macOS answers: at once for O_NONBLOCK (4), and never without it. */
test.each([
  ['EAGAIN', undefined],
  ['ENOTSUP', expect.any(Function)],
])('on macOS the lock is the file itself, and nobody waits for it: %s', async (code, expected) => {
  const { first } = await folders();
  const asked: unknown[] = [];
  const openFile = (async (_path: string, flags: number) => {
    asked.push(flags & 0x20);
    throw Object.assign(new Error(code), { code });
  }) as unknown as typeof open;
  expect(await lockFolder(first, 'darwin', openFile)).toEqual(expected);
  expect(asked).toEqual([0x20]);
});
