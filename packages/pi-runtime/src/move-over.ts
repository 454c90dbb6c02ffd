import { renameSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';

const TRIES = 20;
const PAUSE_MS = 10;

/** Whether to try again: on Windows a virus scanner, or whoever reads the old file, is in the way for a moment. */
const isBusy = (error: unknown, tries: number): boolean =>
  process.platform === 'win32' &&
  tries < TRIES &&
  ['EPERM', 'EACCES', 'EBUSY'].includes((error as NodeJS.ErrnoException).code ?? '');

/** Puts a staged file in the place of another. */
export async function moveOver(staged: string, path: string): Promise<void> {
  for (let tries = 1; ; tries++) {
    try {
      return await rename(staged, path);
    } catch (error) {
      if (!isBusy(error, tries)) throw error;
      await sleep(PAUSE_MS * tries);
    }
  }
}

export function moveOverSync(staged: string, path: string): void {
  for (let tries = 1; ; tries++) {
    try {
      renameSync(staged, path);
      return;
    } catch (error) {
      if (!isBusy(error, tries)) throw error;
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, PAUSE_MS * tries);
    }
  }
}
