import { readdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { isStaged } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { entryAt } from '../../kernel/managed-path.js';
import { readRegularFile } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { invalid, MAX_BUNDLE_BYTES, MAX_BUNDLE_FILES, safePath } from './bundle-format.js';

export interface CollectedFile {
  readonly path: string;
  readonly bytes: Buffer;
  readonly sha256: string;
  readonly executable: boolean;
}

/** How much one bundle still takes in. */
export class BundleRoom {
  #files = 0;
  #characters = 0;

  take(bytes: number): void {
    if (bytes > MAX_BUNDLE_BYTES || this.#files === MAX_BUNDLE_FILES) {
      throw invalid('Bundle exceeds 128 MiB/20000 files');
    }
    this.#files++;
    this.#characters += 4 * Math.ceil(bytes / 3); // as base64
    if (this.#characters > MAX_BUNDLE_BYTES) throw invalid('Bundle exceeds 128 MiB');
  }
}

/** Where the files go, and who hears what was left out. */
export interface Collection {
  readonly room: BundleRoom;
  readonly notes: string[];
}

const EXECUTABLE = 0o111n;
const excluded: readonly string[] = ['.git', '.env', 'auth.json', 'credentials.json'];
const isExcluded = (name: string) => excluded.includes(name) || name.startsWith('.env.');

/** The file at `root`, or all files below it, as `prefix` in a bundle. Links are not followed. */
export async function* collect(
  root: string,
  prefix: string,
  collection: Collection,
  walk: readonly string[] = [],
): AsyncGenerator<CollectedFile> {
  const { room, notes } = collection;
  const entry = await entryAt(root);
  if (!entry) {
    notes.push(`Missing resource: ${root}`);
  } else if (entry.isSymbolicLink()) {
    notes.push(`Symbolic link not copied: ${root}; re-create its target if needed.`);
  } else if (entry.isDirectory()) {
    const real = await realpath(root);
    if (walk.includes(real)) throw invalid('Resource directory cycle', root);
    for (const name of (await readdir(root)).sort()) {
      if (isStaged(name)) continue;
      if (isExcluded(name)) notes.push(`Excluded sensitive/cache path: ${join(root, name)}`);
      else yield* collect(join(root, name), `${prefix}/${name}`, collection, [...walk, real]);
    }
  } else if (entry.isFile()) {
    const path = safePath(prefix);
    room.take(Number(entry.size));
    const bytes = readSmallFile(root) ?? (await readRegularFile(root, MAX_BUNDLE_BYTES))?.bytes;
    if (!bytes) return; // an editor has just taken it away
    yield { path, bytes, sha256: sha256(bytes), executable: (entry.mode & EXECUTABLE) !== 0n };
  } else {
    notes.push(`Unsupported resource not copied: ${root}`);
  }
}
