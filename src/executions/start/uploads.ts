import { readdir, rm } from 'node:fs/promises';
import type { ChatFileSchema } from '../../contracts/executions/attachments.js';
import { Refusal } from '../../contracts/operation.js';
import { atomicFile, isStaged, sweepStaged } from '../../kernel/atomic-file.js';
import { entryAt, managedPath } from '../../kernel/managed-path.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { removeTree } from '../../kernel/remove-tree.js';

const FOLDER = 'work/uploads';

/** Where the agent finds an upload, relative to its own folder. */
export const uploadPath = (name: string): string => `${FOLDER}/${name}`;

/** The folder in which the user's files reach an agent. Remembers what it was like before this request. */
export class Uploads {
  readonly #replaced = new Map<string, Buffer | undefined>();

  private constructor(
    private readonly agentDirectory: string,
    private readonly existed: boolean,
  ) {}

  static async of(agentDirectory: string): Promise<Uploads> {
    const folder = await managedPath(agentDirectory, FOLDER);
    return new Uploads(agentDirectory, (await entryAt(folder)) !== undefined);
  }

  async store(files: readonly ChatFileSchema[]): Promise<void> {
    for (const { name, data } of files) {
      const path = await managedPath(this.agentDirectory, uploadPath(name), true);
      const entry = await entryAt(path);
      if (entry && !entry.isFile()) {
        throw new Refusal('AGENT_INVALID', 'Upload target path is not a regular file.');
      }
      if (!this.#replaced.has(path)) {
        this.#replaced.set(path, (await readRegularFile(path, Number.POSITIVE_INFINITY))?.bytes);
      }
      await sweepStaged(path);
      await atomicFile(path, Buffer.from(data, 'base64'));
    }
  }

  /** The names of all files, those of earlier requests included. */
  async names(): Promise<string[]> {
    const folder = await managedPath(this.agentDirectory, FOLDER);
    if (!(await entryAt(folder))) return [];
    const entries = await readdir(folder, { withFileTypes: true });
    return entries
      .filter((entry) => entry.isFile() && !isStaged(entry.name))
      .map(({ name }) => name)
      .sort();
  }

  /** Brings everything back to what it was, also when storing has stopped half-way. */
  async undo(): Promise<void> {
    if (!this.existed) return removeTree(await managedPath(this.agentDirectory, FOLDER));
    const restored = [...this.#replaced].map(([path, before]) =>
      before === undefined ? rm(path, { force: true }) : atomicFile(path, before),
    );
    const failed = (await Promise.allSettled(restored)).find(({ status }) => status === 'rejected');
    if (failed) throw new Error('Not every upload could be taken back.', { cause: failed });
  }
}
