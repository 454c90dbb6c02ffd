import {
  accessSync,
  closeSync,
  constants,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdtempSync,
  openSync,
  rmdirSync,
  rmSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { changeMode, syncFolder } from '../atomic-file.js';
import { failedWith } from '../errors.js';
import { makeFolder } from '../make-folder.js';
import { DatabaseFault } from './database-fault.js';

/** What the engine writes beside a file. */
export const COMPANIONS = ['-journal', '-wal', '-shm'];

/** Neither the file nor its folder may be links, nor what the engine writes. */
export function refuseLinks(path: string): void {
  for (const entry of [dirname(path), path, ...COMPANIONS.map((companion) => path + companion)]) {
    if (!lstatSync(entry, { throwIfNoEntry: false })?.isSymbolicLink()) continue;
    throw new DatabaseFault('database-link', `${entry} must not be a symbolic link.`, [entry]);
  }
}

export function mayWriteIn(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** Makes the file one of the user alone, and creates it if need be. False where nothing may be written. */
export async function claimFile(path: string): Promise<boolean> {
  const folder = dirname(path);
  try {
    await makeFolder(folder, dirname(folder)); // where a workspace is away, nothing is made in its place
    accessSync(folder, constants.W_OK);
    await syncFolder(dirname(folder)); // the folder may be new, and the engine looks after its own entries only
    createPrivately(path);
    if (!(await changeMode(path, 0o600)) && !hasOwnerOfAll(path)) return false;
    accessSync(path, constants.W_OK);
    return true;
  } catch (error) {
    if (failedWith(error, 'EROFS', 'EACCES', 'EPERM')) return false;
    throw error;
  }
}

/** On a drive without modes, whatever is made has the same owner. Elsewhere the file is somebody else's, who could read it. */
function hasOwnerOfAll(path: string): boolean {
  const made = mkdtempSync(`${path}-`);
  try {
    return lstatSync(made).uid === lstatSync(path).uid;
  } finally {
    rmdirSync(made);
  }
}

/** A file that is there is never opened here: closing it would release the locks that this process holds on it. */
function createPrivately(path: string): void {
  try {
    closeSync(openSync(path, 'wx', 0o600));
  } catch (error) {
    if (!failedWith(error, 'EEXIST')) throw error;
  }
}

/** In a folder of its own, with what the engine has not finished. Where there is no file, none is made. */
export function copyFile(path: string): string {
  const copy = join(mkdtempSync(join(tmpdir(), 'read-only-')), basename(path));
  try {
    for (const part of ['', '-journal', '-wal']) {
      if (existsSync(path + part)) copyFileSync(path + part, copy + part);
    }
    return copy;
  } catch (error) {
    rmSync(dirname(copy), { recursive: true, force: true }); // else each call leaves a part, until that disk is full
    throw error;
  }
}
