import { createHash } from 'node:crypto';
import { type BigIntStats, constants } from 'node:fs';
import { open } from 'node:fs/promises';
import { Recent } from '../kernel/recent.js';
import { stampOf } from '../kernel/regular-file.js';
import { SerialQueue } from '../kernel/serial-queue.js';

const PIECE_BYTES = 2 ** 20;
/** Changes within one tick of the disk's clock leave the times of a file as they are. */
const TICK_MS = 20;

/** The SHA-256 of files. One that has not changed is not read again. */
export class FileHashes {
  readonly #known = new Recent<string, string>(200_000);
  /** A long list would otherwise open more files than a process may. */
  readonly #lanes = Array.from({ length: 8 }, () => new SerialQueue());
  #next = 0;

  async of(path: string, entry: BigIntStats): Promise<string> {
    const stamp = stampOf(entry);
    const known = this.#known.get(stamp);
    if (known !== undefined) return known;
    const lane = this.#lanes[this.#next++ % this.#lanes.length] ?? new SerialQueue();
    const sha256 = await lane.run(() => hashFile(path, Number(entry.size)));
    const age = Math.abs(Date.now() - Number(entry.ctimeMs)); // of the future, where the clock was set back
    if (age > TICK_MS) this.#known.set(stamp, sha256);
    return sha256;
  }
}

async function hashFile(path: string, size: number): Promise<string> {
  const handle = await open(path, constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0));
  try {
    const hash = createHash('sha256');
    // Most files are small, and many. A byte more than there should be is asked for: when it does not come, that is the end.
    const piece = Buffer.allocUnsafe(Math.min(size + 1, PIECE_BYTES));
    for (let length = 0; ; ) {
      const { bytesRead } = await handle.read(piece, 0, piece.length, null);
      hash.update(piece.subarray(0, bytesRead));
      length += bytesRead;
      if (bytesRead === 0 || (length === size && bytesRead < piece.length)) return hash.digest('hex');
    }
  } finally {
    await handle.close();
  }
}
