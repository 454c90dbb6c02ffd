import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { link, open, rm, stat, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { failedWith } from './errors.js';
import { listen } from './listen.js';
import { readRegularFile } from './regular-file.js';

/** Stands in every folder that was ever locked. */
export const LOCK_FILE = 'in-use';

/** Gives the folder back. */
export type Unlock = () => Promise<void>;

/** A flag of macOS for which Node has no name. */
const O_EXLOCK = 0x20;

/**
 * Keeps a folder for this process until it gives it back or ends, however it ends. Undefined while another process has it.
 * A folder that is moved stays locked, and its copy is another one.
 */
export async function lockFolder(
  folder: string,
  system: NodeJS.Platform = process.platform,
  openFile = open,
): Promise<Unlock | undefined> {
  const path = join(folder, LOCK_FILE);
  if (system === 'linux' || system === 'win32') {
    const { dev, ino } = await stat(folder, { bigint: true });
    const name = `ruravo-${await secretAt(path)}-${dev}-${ino}`;
    return lockName(system === 'win32' ? `\\\\.\\pipe\\${name}` : `\0${name}`); // neither of them leaves a file
  }
  try {
    const flags = constants.O_RDWR | constants.O_CREAT | constants.O_NOFOLLOW | constants.O_NONBLOCK | O_EXLOCK;
    const file = await openFile(path, flags, 0o600);
    return () => file.close();
  } catch (error) {
    if (failedWith(error, 'EAGAIN')) return undefined;
    if (failedWith(error, 'ENOTSUP', 'EOPNOTSUPP')) return async () => {}; // some network drives know no locks
    throw error;
  }
}

async function lockName(name: string): Promise<Unlock | undefined> {
  const server = createServer((socket) => socket.destroy()).unref();
  try {
    await listen(server, name);
  } catch (error) {
    if (failedWith(error, 'EADDRINUSE')) return undefined;
    throw error;
  }
  return () => new Promise((resolve) => server.close(() => resolve()));
}

/** Every account of the computer could hold a name that it can guess. All who want the folder get the same text. */
async function secretAt(path: string): Promise<string> {
  const read = async () => (await readRegularFile(path, 100))?.bytes.toString('latin1');
  const known = await read();
  if (known !== undefined) return known;
  const staged = `${path}.${randomUUID()}.tmp`;
  try {
    await writeFile(staged, randomUUID(), { mode: 0o600, flag: 'wx', flush: true });
    await link(staged, path); // of several at once, the first one counts
  } catch (error) {
    if (!failedWith(error, 'EEXIST')) return ''; // a full disk must not stop the start
  } finally {
    await rm(staged, { force: true });
  }
  return (await read()) ?? '';
}
