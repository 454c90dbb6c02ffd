import { randomUUID } from 'node:crypto';
import { constants, createReadStream } from 'node:fs';
import { access, chmod, chown, mkdir, readdir, readFile, realpath, rm, stat, writeFile } from 'node:fs/promises';
import { moveOver } from '../move-over.js';
import type { FileContent } from './content.js';

/** What the file tools ask of the file system. Paths are absolute. Each tool needs the members that it picks. */
export interface FileOperations {
  /** Fails when the file cannot be read. */
  access(path: string): Promise<void>;
  readFile(path: string, signal?: AbortSignal): Promise<FileContent>;
  writeFile(path: string, text: string): Promise<void>;
  /** With its parents; one that exists is fine. */
  mkdir(path: string): Promise<unknown>;
  exists(path: string): Promise<boolean>;
  stat(path: string): Promise<{ isDirectory(): boolean }>;
  readdir(path: string): Promise<string[]>;
}

export const fileOperations: FileOperations = {
  access,
  readFile: async (path, signal) => {
    const status = await stat(path);
    if (status.isDirectory()) throw new Error(`${path} is a folder. List it with ls.`);
    if (!status.isFile()) throw new Error(`${path} is not a regular file.`); // a pipe may never end
    return status.size > 0 && status.size <= 1024 * 1024 ? readFile(path, { signal }) : streamFile(path, signal);
  },
  writeFile: replaceFile,
  mkdir: (path) => mkdir(path, { recursive: true }),
  exists: (path) =>
    access(path).then(
      () => true,
      () => false,
    ),
  stat,
  readdir: (path) => readdir(path),
};

/** Opens the file only when somebody reads. */
async function* streamFile(path: string, signal?: AbortSignal): AsyncGenerator<Uint8Array> {
  yield* createReadStream(path, { highWaterMark: 1024 * 1024, signal });
}

/** Readers find the old text or the new one, never a part of it. Links, owner and mode stay. */
async function replaceFile(path: string, text: string): Promise<void> {
  const target = await realpath(path).catch(() => path); // a new file
  const before = await stat(target).catch(() => undefined);
  if (before && !before.isFile()) throw new Error(`${path} is not a regular file.`);

  const staged = `${target}.${randomUUID()}.tmp`;
  try {
    if (before) await access(target, constants.W_OK); // a rename would not mind a read-only file
    await writeFile(staged, text, { flag: 'wx', flush: true });
    if (before) await chown(staged, before.uid, before.gid);
    if (before) await chmod(staged, before.mode);
    await moveOver(staged, target);
  } catch (error) {
    await rm(staged, { force: true }).catch(() => {}); // the first error tells more
    // The folder takes no new files, the owner is someone else, or another program holds the file open.
    if (!['EACCES', 'EPERM', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '')) throw error;
    await writeFile(target, text);
  }
}
