import { mkdtemp, readdir, realpath } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sha256 } from '../../kernel/json.js';
import { removeTree } from '../../kernel/remove-tree.js';

/** Where the copies of one application lie. Their names tell them from those of others, which may be in use. */
export class CopyFolders {
  readonly #prefix: string;
  #cleared: Promise<void> | undefined;

  constructor(dataDirectory: string) {
    this.#prefix = `ruravo-evaluation-${sha256(dataDirectory).slice(0, 16)}-`;
  }

  /** Gives a new folder, which only its owner can open. */
  async make(): Promise<string> {
    await this.#cleared;
    return mkdtemp(join(await realpath(tmpdir()), this.#prefix));
  }

  /** Removes what earlier starts have left when they were killed. Call it before the first copy. */
  clear(): Promise<void> {
    this.#cleared ??= this.#clear().catch((error) =>
      console.error('Copies of the application that an earlier start has left could not be removed:', error),
    );
    return this.#cleared;
  }

  async #clear(): Promise<void> {
    const folder = await realpath(tmpdir());
    const left = (await readdir(folder)).filter((name) => name.startsWith(this.#prefix));
    await Promise.all(left.map((name) => removeTree(join(folder, name))));
  }
}
