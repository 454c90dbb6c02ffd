import { randomUUID } from 'node:crypto';
import { mkdir, rm, stat, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { readRegularFile } from '../regular-file.js';

/** Nobody may keep the lock longer than this; whoever has watched one holder for so long takes it to be dead. */
const LOCK_LIMIT_MS = 60_000;
const LOOK_AGAIN_MS = 25;
const GUARD_LIMIT_MS = 5000;

/**
 * Runs `task` while no other process runs one for the same file. The lock is a file beside it that names its holder.
 * When a holder was killed, the next one removes what it left.
 */
export async function withFileLock<Result>(path: string, task: () => Promise<Result>): Promise<Result> {
  const lock = `${path}.lock`;
  const own = `${process.pid} ${randomUUID()}`;
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  let watched: string | undefined;
  let since = 0;
  while (!(await create(lock, own))) {
    const holder = await read(lock).catch(() => ''); // gone or still being written: looked at again
    if (holder !== watched) {
      watched = holder;
      since = performance.now();
    }
    if ((holder && !isAlive(holder)) || performance.now() - since > LOCK_LIMIT_MS) await removeStale(lock, holder, own);
    else await wait(LOOK_AGAIN_MS);
  }
  try {
    return await task();
  } finally {
    if ((await read(lock).catch(() => '')) === own) await rm(lock, { force: true });
  }
}

const read = async (path: string): Promise<string> => (await readRegularFile(path)).toString();

async function create(path: string, content: string): Promise<boolean> {
  try {
    await writeFile(path, content, { flag: 'wx', mode: 0o600 });
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  }
}

function isAlive(holder: string): boolean {
  try {
    process.kill(Number.parseInt(holder, 10), 0);
    return true;
  } catch (error) {
    return error instanceof Error && 'code' in error && error.code === 'EPERM'; // alive, but another user's
  }
}

/**
 * Two waiting processes may find the same dead holder. Without a guard the slower one would remove the lock that the
 * faster one has just taken. The guard is held for an instant, and whoever was killed in it is found out the same way.
 */
async function removeStale(lock: string, holder: string, own: string): Promise<void> {
  const guard = `${lock}.stale`;
  if (await create(guard, own)) {
    try {
      if ((await read(lock).catch(() => undefined)) === holder) await rm(lock, { force: true });
    } finally {
      await rm(guard, { force: true });
    }
    return;
  }
  const keeper = await read(guard).catch(() => own); // gone: nobody is in the way
  const age = Date.now() - (await stat(guard).then(({ mtimeMs }) => mtimeMs, Date.now));
  if (keeper ? !isAlive(keeper) : age > GUARD_LIMIT_MS) await rm(guard, { force: true });
  else await wait(LOOK_AGAIN_MS);
}
