import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { link, open, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { failedWith } from '../kernel/errors.js';
import { makeFolder } from '../kernel/make-folder.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { listen } from './listen.js';

const PATIENCE_MS = 2_000;

/**
 * Waits until no other process has its turn with this folder, and gives the function that ends it. The system takes it back
 * from a process that dies, so nobody waits for a dead one.
 */
export async function takeTurn(folder: string): Promise<() => Promise<void>> {
  await makeFolder(folder);
  const path = join(folder, 'start-turn');
  if (process.platform !== 'linux') {
    const waitForLock = 0x20; // O_EXLOCK, for which Node has no name
    const lock = await open(path, constants.O_RDWR | constants.O_CREAT | constants.O_NOFOLLOW | waitForLock, 0o600);
    return () => lock.close();
  }
  const name = `\0ruravo-${await secretAt(path)}`; // a socket without a file
  for (const end = performance.now() + PATIENCE_MS; ; await wait(10)) {
    const turn = createServer();
    try {
      await listen(turn, name);
      return () => new Promise((resolve) => turn.close(() => resolve()));
    } catch (error) {
      if (!failedWith(error, 'EADDRINUSE')) throw error;
      if (performance.now() > end) throw new Error(`Another start has held ${path} for too long.`);
    }
  }
}

/** Every account of the computer could hold a name that it can guess. All starts with the folder get the same text. */
async function secretAt(path: string): Promise<string> {
  const read = async () => (await readRegularFile(path, 100))?.bytes.toString('latin1');
  const known = await read();
  if (known !== undefined) return known;
  const staged = `${path}.${randomUUID()}.tmp`;
  try {
    await writeFile(staged, randomUUID(), { mode: 0o600, flag: 'wx' });
    await link(staged, path); // of several at once, the first one counts
  } catch (error) {
    if (!failedWith(error, 'EEXIST')) return path; // a full disk must not stop the start
  } finally {
    await rm(staged, { force: true });
  }
  return (await read()) ?? path;
}
