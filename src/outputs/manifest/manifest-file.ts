import { open, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { moveOver, syncFolder } from '../../kernel/atomic-file.js';
import { confinedEntry } from '../../kernel/managed-path.js';
import { pathRefusal } from '../../kernel/output-root.js';
import { fileStamp, readRegularFile, stampOf } from '../../kernel/regular-file.js';
import { STATE_FOLDER } from '../output-path.js';
import { Manifest, type ManifestChange } from './manifest.js';

/** The manifest as it will be, beside the one that holds. */
export interface StagedManifest {
  commit(): Promise<void>;
  discard(): Promise<void>;
}

/** The manifest on disk. It is read once, and again when somebody else has changed it. */
export class ManifestFile {
  #known: { stamp: string; manifest: Promise<Manifest> } | undefined;

  constructor(private readonly root: string) {}

  async read(): Promise<Manifest> {
    const { path, entry } = await this.#find(false);
    if (!entry) return new Manifest();
    const stamp = stampOf(entry);
    if (this.#known?.stamp !== stamp) this.#known = { stamp, manifest: readManifest(path) };
    try {
      return await this.#known.manifest;
    } catch (cause) {
      this.#known = undefined;
      const detail = 'Output metadata could not be read. Restore .ruravo/manifest.json before changing files.';
      throw new Refusal('OUTPUT_WRITE_FAILED', detail).because(cause);
    }
  }

  /**
   * For whoever only looks at files: where the manifest cannot be read, nothing is known of them. Changes have to wait, and
   * so do agents, since it alone tells whose data is in a file.
   */
  async readIfPossible(): Promise<Manifest> {
    return this.read().catch((error) => {
      console.error(`Files of ${this.root} are shown without what is known of them: ${error.cause?.message}`);
      return new Manifest();
    });
  }

  /** `manifest` is what was read last. */
  async stage(id: string, manifest: Manifest, change: ManifestChange): Promise<StagedManifest> {
    const { path } = await this.#find(true);
    const staged = join(dirname(path), `${id}.tmp`);
    const discard = () => rm(staged, { force: true }).catch(() => {}); // the next use of the folder takes it away
    const { json, apply } = manifest.revise(change);
    try {
      await writePieces(staged, json);
    } catch (error) {
      await discard();
      throw error;
    }
    return {
      discard,
      commit: async () => {
        await replaceLarge(staged, path);
        await syncFolder(dirname(path)).catch(() => {}); // the change holds, and could only be lost with the power
        apply();
        const stamp = await fileStamp(path).catch(() => undefined); // the change holds; only the next reading costs more
        this.#known = stamp === undefined ? undefined : { stamp, manifest: Promise.resolve(manifest) };
      },
    };
  }

  #find(create: boolean) {
    return confinedEntry(this.root, [STATE_FOLDER, 'manifest.json'], create, pathRefusal);
  }
}

export async function readManifest(path: string): Promise<Manifest> {
  const file = await readRegularFile(path, Number.POSITIVE_INFINITY);
  return file ? Manifest.parse(file.bytes) : new Manifest();
}

async function writePieces(path: string, pieces: readonly Buffer[]): Promise<void> {
  const handle = await open(path, 'wx', 0o600);
  try {
    const { bytesWritten } = await handle.writev(pieces);
    const bytes = pieces.reduce((sum, { length }) => sum + length, 0);
    if (bytesWritten === bytes) return await handle.sync();
    throw Object.assign(new Error(`Only ${bytesWritten} of ${bytes} bytes fit on the disk.`), { code: 'ENOSPC' });
  } finally {
    await handle.close();
  }
}

/** Who takes the last name from a large file waits until its memory is free. While it is open, that waits instead. */
async function replaceLarge(staged: string, path: string): Promise<void> {
  const old = process.platform === 'win32' ? undefined : await open(path).catch(() => undefined);
  try {
    await moveOver(staged, path);
  } finally {
    old?.close().catch(() => {});
  }
}
