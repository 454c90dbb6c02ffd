import { lstat, readlink, rm, unlink } from 'node:fs/promises';
import { uptime } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { isMissing } from '../kernel/errors.js';

const LEFTOVER_MS = 10_000;

/**
 * After a host was killed its browser needs a second or two to end, and a new one would hand its window over to it.
 * Waits until nobody has the profile.
 */
export async function leftoverGone(profile: string, system: NodeJS.Platform = process.platform): Promise<void> {
  const isInUse = system === 'win32' ? () => isHeld(join(profile, 'lockfile')) : await ownerOf(profile);
  for (const limit = performance.now() + LEFTOVER_MS; (await isInUse()) && performance.now() < limit; ) await wait(50);
  // Written under another name of the computer, the lock of a browser that crashed would stop the start.
  await rm(join(profile, 'SingletonLock'), { force: true });
}

/** Windows removes no file that a living browser holds open. */
const isHeld = (lock: string): Promise<boolean> =>
  unlink(lock).then(
    () => false,
    (error) => !isMissing(error),
  );

async function ownerOf(profile: string): Promise<() => boolean> {
  const lock = join(profile, 'SingletonLock');
  const owner = await readlink(lock).catch(() => ''); // no lock
  const writtenAt = (await lstat(lock).catch(() => undefined))?.mtimeMs ?? 0;
  const startOfSystem = Date.now() - uptime() * 1_000; // before it, the number was that of another process
  const pid = writtenAt > startOfSystem ? Number(owner.slice(owner.lastIndexOf('-') + 1)) : Number.NaN;
  return () => isRunning(pid);
}

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch {
    return false; // none, or a process of another user that has the number by now
  }
}
