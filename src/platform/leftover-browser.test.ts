import { mkdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { leftoverGone } from './leftover-browser.js';
import { scratch } from './programs.fixture.js';

test('on Windows a start waits until the browser before it has let go of the profile', async () => {
  const profile = await scratch();
  const lock = join(profile, 'lockfile');
  await mkdir(lock); // a folder cannot be removed as a file, just like one that a living browser holds there
  let isFree = false;
  const waiting = leftoverGone(profile, 'win32').then(() => {
    isFree = true;
  });
  await wait(200);
  expect(isFree).toBe(false);
  await rm(lock, { recursive: true });
  await waiting;
  await expect(stat(lock)).rejects.toMatchObject({ code: 'ENOENT' });
});
