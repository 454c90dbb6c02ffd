import { lstat, rm } from 'node:fs/promises';
import { connect, type Server } from 'node:net';
import { failedWith, isMissing } from '../kernel/errors.js';
import { listen } from './listen.js';
import { takeTurn } from './turn.js';

/** A living process listens at the path already. */
export class OwnerRunning extends Error {
  override readonly name = 'OwnerRunning';
  constructor() {
    super('Operation owner already running');
  }
}

/**
 * Listens at `path` unless another process does, and fails with `OwnerRunning` then. The socket file that a killed
 * process left is replaced.
 */
export async function listenAlone(server: Server, path: string): Promise<void> {
  if (process.platform === 'win32') {
    // A pipe ends with its process, and its name is given once.
    return listen(server, path).catch((error) => {
      throw failedWith(error, 'EADDRINUSE') ? new OwnerRunning() : error;
    });
  }
  // Of two that find the same dead socket at once, the slower would otherwise remove the new one of the faster.
  const endTurn = await takeTurn(`${path}.turn`);
  try {
    if (await isServed(path)) throw new OwnerRunning();
    await rm(path, { force: true });
    await listen(server, path);
  } finally {
    await endTurn();
  }
}

async function isServed(path: string): Promise<boolean> {
  const entry = await lstat(path).catch((error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
  if (!entry) return false;
  if (entry.uid !== process.getuid?.()) throw new Error(`${path} belongs to another account.`);
  return new Promise((resolve, reject) => {
    const socket = connect(path, () => {
      socket.destroy();
      resolve(true);
    });
    // Only a refusal says that nobody listens. A host that is merely slow must not lose its socket.
    socket.on('error', (error) => (failedWith(error, 'ECONNREFUSED', 'ENOENT') ? resolve(false) : reject(error)));
  });
}
