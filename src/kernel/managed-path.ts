import { lstat, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { AgentStoreError, failedWith, isMissing } from './errors.js';

/**
 * The absolute path of a relative one below `root`, which stays below it whatever the text says: no segment may lead
 * elsewhere, and none may be a link. The last one may be missing, a file or a folder. `parents` creates missing folders
 * on the way.
 */
export async function managedPath(root: string, relative: string, parents = false): Promise<string> {
  const segments = relative.split('/');
  if (!segments.every(isPlainSegment)) throw new AgentStoreError('AGENT_INVALID', 'Invalid managed resource path.');
  return confinedPath(
    root,
    segments,
    parents,
    () => new AgentStoreError('AGENT_INVALID', 'Managed resources cannot traverse symbolic links or non-directories.'),
  );
}

/** The walk of `managedPath`, for owners of other folders. They check the segments by their own rule beforehand. */
export async function confinedPath(
  root: string,
  segments: readonly string[],
  parents: boolean,
  refusal: () => Error,
): Promise<string> {
  let path = root;
  for (const [index, segment] of segments.entries()) {
    path = join(path, segment);
    const last = index === segments.length - 1;
    let entry = await entryAt(path);
    if (!entry && parents && !last) {
      await mkdir(path, { mode: 0o700 }).catch((error) => {
        if (!failedWith(error, 'EEXIST')) throw error; // another call made it meanwhile; what it is shows below
      });
      entry = await entryAt(path);
    }
    if (entry?.isSymbolicLink() || (entry && !last && !entry.isDirectory())) throw refusal();
  }
  return path;
}

const isPlainSegment = (segment: string): boolean =>
  !['', '.', '..'].includes(segment) && !/[\\:]/.test(segment) && [...segment].every((character) => character >= ' ');

/** What stands there itself, a link included; undefined when nothing does. */
export async function entryAt(path: string) {
  return lstat(path).catch((error) => {
    if (isMissing(error)) return undefined;
    throw error;
  });
}
