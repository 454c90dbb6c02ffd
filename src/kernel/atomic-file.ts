import { randomUUID } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import { chmod, copyFile, open, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { CodedError, failedWith, isDiskRefusal, isMissing } from './errors.js';
import { entryAt } from './managed-path.js';

export interface AtomicFileOptions {
  /** Stage as `<file>.<uuid>.tmp` instead of `.stage-<uuid>`: for state files, in folders that hold nothing of the user. */
  named?: boolean;
  /** Return only when a power cut can no longer undo the change: for what must be on disk before something irrevocable. */
  durable?: boolean;
}

/** What this process is writing at the moment; a sweep must not take it for a leftover. */
const staging = new Set<string>();

/**
 * Replaces a file whole, or creates it, with mode 0600. Readers find the old content or the new, never a part of it,
 * and a failure leaves the old. Its folder must exist. A symbolic link is refused, not replaced.
 */
export async function atomicFile(
  path: string,
  content: string | Uint8Array | Iterable<Uint8Array> | AsyncIterable<Uint8Array>,
  { named = false, durable = false }: AtomicFileOptions = {},
): Promise<void> {
  if ((await entryAt(path))?.isSymbolicLink()) {
    throw new CodedError('link', `${path} is a symbolic link and was not replaced.`);
  }
  const staged = named ? `${path}.${randomUUID()}.tmp` : join(dirname(path), `.stage-${randomUUID()}`);
  staging.add(staged);
  try {
    await writeFile(staged, content, { mode: 0o600, flag: 'wx', flush: true });
    await moveOver(staged, path);
  } catch (error) {
    await rm(staged, { force: true }).catch(() => {}); // the first failure is the one to tell; a sweep takes the rest
    throw isDiskRefusal(error) ? Object.assign(error, { path }) : error; // nobody knows the staged file
  } finally {
    staging.delete(staged);
  }
  if (durable) await syncFolder(dirname(path));
}

/**
 * Removes what a killed process left beside `path` while it was replacing a file. Only the one owner of the file may
 * call it: the staged file of another living process looks the same.
 */
export async function sweepStaged(path: string): Promise<void> {
  const folder = dirname(path);
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  for (const entry of entries) {
    const staged = join(folder, entry.name);
    if (!entry.isFile() || !isStageOf(basename(path), entry.name) || staging.has(staged)) continue;
    await rm(staged, { force: true }).catch(() => {}); // a leftover harms nobody and must not stop the start
  }
}

const uuid = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/** Whether a file of this name in a user's folder is nothing but a replacement that was never finished. */
export const isStaged = (name: string): boolean =>
  name.startsWith('.stage-') && uuid.test(name.slice('.stage-'.length));

const isStageOf = (name: string, candidate: string): boolean =>
  isStaged(candidate) ||
  (candidate.startsWith(`${name}.`) && candidate.endsWith('.tmp') && uuid.test(candidate.slice(name.length + 1, -4)));

/**
 * On Windows a virus scanner or an indexer holds new files for a moment, and whoever reads the old one does too. A folder
 * of thousands of new files takes them seconds.
 */
export async function moveOver(staged: string, path: string, patienceMs = 2_000): Promise<void> {
  const end = performance.now() + patienceMs;
  for (let pauseMs = 5; ; pauseMs = Math.min(pauseMs * 2, 160)) {
    try {
      return await rename(staged, path);
    } catch (error) {
      const isHeld = process.platform === 'win32' && failedWith(error, 'EPERM', 'EACCES', 'EBUSY');
      if (!isHeld || performance.now() > end) throw error;
      await wait(pauseMs);
    }
  }
}

/**
 * From here on a power cut undoes nothing that was renamed before, in this folder or in others of its disk. False where it
 * could, since some shared folders and network drives flush none.
 */
export async function syncFolder(folder: string): Promise<boolean> {
  if (process.platform === 'win32') return true; // folders cannot be opened there, and NTFS keeps a journal of renames
  const handle = await open(folder, 'r');
  try {
    await handle.sync();
    return true;
  } catch (error) {
    if (!failedWith(error, 'EINVAL', 'ENOTSUP')) throw error;
    return false;
  } finally {
    await handle.close();
  }
}

/** False, and nothing done, where all files have the same mode, as on a network drive that is mounted for everybody. */
export async function changeMode(path: string, mode: number): Promise<boolean> {
  try {
    await chmod(path, mode);
    return true;
  } catch (error) {
    if (!failedWith(error, 'EPERM', 'ENOTSUP')) throw error;
    return false;
  }
}

/** Copies a file to a place that is free, with its mode where the drive takes one: Node alone gives up where it does not. */
export async function copyNewFile(path: string, target: string): Promise<void> {
  try {
    await copyFile(path, target, constants.COPYFILE_EXCL);
  } catch (error) {
    if (!failedWith(error, 'EPERM', 'ENOTSUP')) throw error;
    await atomicFile(target, createReadStream(path));
  }
}
