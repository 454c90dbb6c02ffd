import { closeSync, constants, fstatSync, openSync, readFileSync, type Stats } from 'node:fs';
import { open } from 'node:fs/promises';

/** Without the second flag, to open a pipe is to wait until somebody writes into it. Windows has none to open so. */
const READ = constants.O_RDONLY | (constants.O_NONBLOCK ?? 0);

/** Reads a file whole. Pipes and devices are refused: they may have no end. */
export async function readRegularFile(path: string): Promise<Buffer> {
  const file = await open(path, READ);
  try {
    requireFile(path, await file.stat());
    return await file.readFile();
  } finally {
    await file.close();
  }
}

export function readRegularFileSync(path: string): Buffer {
  const file = openSync(path, READ);
  try {
    requireFile(path, fstatSync(file));
    return readFileSync(file);
  } finally {
    closeSync(file);
  }
}

function requireFile(path: string, status: Stats): void {
  if (!status.isFile()) throw new Error(`${path} is not a regular file.`);
}
