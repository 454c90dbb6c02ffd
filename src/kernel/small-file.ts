import { closeSync, fstatSync, openSync, readFileSync } from 'node:fs';
import { READ } from './regular-file.js';

const MAX_BYTES = 2 ** 18;

/**
 * Reads a small file on the spot, which is ten times quicker for whoever needs thousands. Undefined for everything else:
 * `readRegularFile` says what is wrong with it.
 */
export function readSmallFile(path: string): Buffer | undefined {
  try {
    const file = openSync(path, READ);
    try {
      const status = fstatSync(file);
      return status.isFile() && status.size <= MAX_BYTES ? readFileSync(file) : undefined;
    } finally {
      closeSync(file);
    }
  } catch {
    return undefined;
  }
}
