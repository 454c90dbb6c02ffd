import { closeSync, constants, fstatSync, openSync, readFileSync } from 'node:fs';

const MAX_BYTES = 2 ** 18;
/** Neither follows a link nor waits at a pipe. */
const READ = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0) | (constants.O_NONBLOCK ?? 0);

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
