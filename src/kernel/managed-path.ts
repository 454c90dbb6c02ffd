import { lstat as lstatWithCallback } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Refusal } from '../contracts/operation.js';
import { failedWith, isMissing } from './errors.js';

/**
 * The absolute path of a relative one below `root`, which stays below it whatever the text says: no segment may lead
 * elsewhere, and none may be a link. The last one may be missing, a file or a folder. `parents` creates missing folders
 * on the way.
 */
export const managedPath = async (root: string, relative: string, parents = false): Promise<string> =>
  (await managedEntry(root, relative, parents)).path;

/** `managedPath` with what stands there, which needs no second look. */
export async function managedEntry(root: string, relative: string, parents = false): Promise<ConfinedEntry> {
  const segments = relative.split('/');
  if (!segments.every(isPlainSegment)) throw new Refusal('AGENT_INVALID', 'Invalid managed resource path.');
  return confinedEntry(
    root,
    segments,
    parents,
    () => new Refusal('AGENT_INVALID', 'Managed resources cannot traverse symbolic links or non-directories.'),
  );
}

/** The walk of `managedPath`, for owners of other folders. They check the segments by their own rule beforehand. */
export const confinedPath = async (...walk: Parameters<typeof confinedEntry>): Promise<string> =>
  (await confinedEntry(...walk)).path;

interface ConfinedEntry {
  readonly path: string;
  /** Undefined when nothing stands there. */
  readonly entry: Awaited<ReturnType<typeof entryAt>>;
}

export async function confinedEntry(
  root: string,
  segments: readonly string[],
  parents: boolean,
  refusal: () => Error,
): Promise<ConfinedEntry> {
  let path = root;
  let entry: ConfinedEntry['entry'];
  for (const [index, segment] of segments.entries()) {
    path = join(path, segment);
    const last = index === segments.length - 1;
    entry = await entryAt(path);
    if (!entry && parents && !last) {
      await mkdir(path, { mode: 0o700 }).catch((error) => {
        if (!failedWith(error, 'EEXIST')) throw error; // another call made it meanwhile; what it is shows below
      });
      entry = await entryAt(path);
    }
    if (entry?.isSymbolicLink() || (entry && !last && !entry.isDirectory())) throw refusal();
  }
  return { path, entry };
}

const isPlainSegment = (segment: string): boolean =>
  !['', '.', '..'].includes(segment) && !/[\\:]/.test(segment) && [...segment].every((character) => character >= ' ');

/** Costs half as much as that of `node:fs/promises`, which counts where thousands of files are looked at. */
const lstat = promisify(lstatWithCallback);

/** What stands there itself, a link included; undefined when nothing does. */
export async function entryAt(path: string) {
  return lstat(path, { bigint: true }).catch((error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
}
