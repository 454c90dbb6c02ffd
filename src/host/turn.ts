import { constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { createServer } from 'node:net';
import { basename } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { failedWith } from '../kernel/errors.js';
import { listen } from './listen.js';

const PATIENCE_MS = 2_000;

/**
 * Waits until no other process of this computer has the turn of that name, and gives the function that ends it. The
 * system takes it back from a process that dies, so nobody waits for a dead one.
 */
export async function takeTurn(path: string): Promise<() => Promise<void>> {
  if (process.platform !== 'linux') {
    const waitForLock = 0x20; // O_EXLOCK, for which Node has no name
    const lock = await open(path, constants.O_RDWR | constants.O_CREAT | constants.O_NOFOLLOW | waitForLock, 0o600);
    return () => lock.close();
  }
  const name = `\0${basename(path)}`; // a socket without a file
  for (const end = Date.now() + PATIENCE_MS; ; await wait(10)) {
    const turn = createServer();
    try {
      await listen(turn, name);
      return () => new Promise((resolve) => turn.close(() => resolve()));
    } catch (error) {
      if (!failedWith(error, 'EADDRINUSE')) throw error;
      if (Date.now() > end) throw new Error(`Another start has held ${basename(path)} for too long.`);
    }
  }
}
