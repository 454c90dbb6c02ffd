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
 * Listens at the first of the paths that no other account holds, unless another process of this one listens at any of
 * them: then it fails with `OwnerRunning`. The socket file that a killed process left is replaced. `folder` belongs to
 * those who want to listen there, and to no other account.
 */
export async function listenAlone(server: Server, paths: readonly string[], folder: string): Promise<void> {
  if (process.platform === 'win32') {
    // A pipe ends with its process, and its name is given once.
    return listen(server, paths[0] ?? '').catch((error) => {
      throw failedWith(error, 'EADDRINUSE') ? new OwnerRunning() : error;
    });
  }
  // Of two that find the same dead socket at once, the slower would otherwise remove the new one of the faster.
  const endTurn = await takeTurn(folder);
  try {
    const states = await Promise.all(paths.map(stateOf));
    if (states.includes('served')) throw new OwnerRunning();
    const path = paths[states.indexOf('free')];
    if (path === undefined) throw new Error(`${paths.join(' and ')} belong to another account.`);
    await rm(path, { force: true });
    await listen(server, path);
  } finally {
    await endTurn();
  }
}

async function stateOf(path: string): Promise<'free' | 'served' | 'foreign'> {
  const entry = await lstat(path).catch((error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
  if (!entry) return 'free';
  if (entry.uid !== process.getuid?.()) return 'foreign';
  return new Promise((resolve, reject) => {
    const socket = connect(path, () => {
      socket.destroy();
      resolve('served');
    });
    // Only a refusal says that nobody listens. A host that is merely slow must not lose its socket.
    socket.on('error', (error) => (failedWith(error, 'ECONNREFUSED', 'ENOENT') ? resolve('free') : reject(error)));
  });
}
