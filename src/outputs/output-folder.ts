import type { BigIntStats } from 'node:fs';
import { Refusal } from '../contracts/operation.js';
import type { OutputStatResultSchema } from '../contracts/outputs/output-reading.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { failedWith } from '../kernel/errors.js';
import { confinedEntry } from '../kernel/managed-path.js';
import { pathRefusal } from '../kernel/output-root.js';
import { FileHashes } from './file-hashes.js';
import { MAX_BINARY_OUTPUT_BYTES } from './limits.js';
import type { Manifest } from './manifest/manifest.js';
import { ManifestFile } from './manifest/manifest-file.js';
import { PastMonths } from './manifest/past-months.js';
import { outputSegments } from './output-path.js';
import { recoverFolder } from './recovery.js';

export interface OutputFile {
  readonly path: string;
  readonly absolute: string;
  readonly entry: BigIntStats;
}

/** One output folder: its files, and what is known of them. */
export class OutputFolder {
  readonly manifest: ManifestFile;
  readonly past: PastMonths;
  readonly hashes = new FileHashes();
  #recovery: Promise<void> | undefined;

  constructor(
    readonly root: string,
    /** Called when files have gone to an archive. */
    readonly onMoved: () => void,
  ) {
    this.manifest = new ManifestFile(root);
    this.past = new PastMonths(this);
  }

  /** Comes before everything else. It looks for unfinished changes once, and again after a change has failed. */
  recover(): Promise<void> {
    this.#recovery ??= recoverFolder(this).catch((error) => {
      this.#recovery = undefined;
      throw error;
    });
    return this.#recovery;
  }

  recoverAgain(): void {
    this.#recovery = undefined;
  }

  /** What stands at an output path. Refuses links on the way; `parents` makes missing folders. */
  find(path: string, parents = false) {
    return this.walk(outputSegments(path), parents);
  }

  /** `find` for places of the store itself. */
  async walk(segments: readonly string[], parents = false) {
    try {
      return await confinedEntry(this.root, segments, parents, pathRefusal);
    } catch (error) {
      throw failedWith(error, 'ENAMETOOLONG') ? pathRefusal() : error;
    }
  }

  async file(path: string): Promise<OutputFile> {
    const { path: absolute, entry } = await this.find(path);
    if (!entry) return missingFile();
    if (!entry.isFile()) throw pathRefusal();
    return { path, absolute, entry };
  }

  async stat(path: string): Promise<OutputStatResultSchema> {
    const { absolute, entry } = await this.file(path);
    return { path, bytes: Number(entry.size), sha256: await this.hashes.of(absolute, entry) };
  }

  /** What is known of a file, as long as it is what was published. */
  async verified(
    manifest: Manifest,
    { path, absolute, entry }: OutputFile,
  ): Promise<OutputWriteResultSchema | undefined> {
    const known = manifest.files.get(path);
    if (!known || known.bytes !== Number(entry.size) || known.bytes > MAX_BINARY_OUTPUT_BYTES) return undefined;
    return (await this.hashes.of(absolute, entry)) === known.sha256 ? known : undefined;
  }
}

export function missingFile(): never {
  throw new Refusal('OUTPUT_NOT_FOUND', 'Output file does not exist.');
}
