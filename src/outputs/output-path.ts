import { isAbsolute } from 'node:path';
import { isStateName, pathRefusal } from '../kernel/output-root.js';

/** What the store keeps for itself in an output folder. */
export const STATE_FOLDER = '.ruravo';

const MAX_LIVE_CHARS = 240;
/** Of files of removed agents, which lie deeper than they were written. */
export const MAX_PATH_CHARS = 1_024;
const MAX_NAME_LENGTH = 255;

/** The names on the way to an output. Refuses what leads out of the output folder, into its archives or nowhere. */
export function outputSegments(path: string): string[] {
  const segments = path.split('/');
  const [first = ''] = segments;
  const isWrong =
    path.length > (first === 'removed' ? MAX_PATH_CHARS : MAX_LIVE_CHARS) ||
    isAbsolute(path) ||
    /[\\:\p{Surrogate}]/u.test(path) || // half a character would have another name on the disk
    [...path].some((character) => character < ' ') ||
    first.toLowerCase() === 'deleted' ||
    !segments.every(isName);
  if (isWrong) throw pathRefusal();
  return segments;
}

/** Earlier versions and what was deleted lie where no output path leads. */
export const isArchived = (path: string): boolean => path.startsWith('deleted/');

export function isOutputPath(path: string): boolean {
  try {
    return outputSegments(path).length > 0;
  } catch {
    return false;
  }
}

const isName = (segment: string): boolean =>
  segment !== '' && !/[. ]$/.test(segment) && !isStateName(segment) && lengthOnDisk(segment) <= MAX_NAME_LENGTH;

/** Linux counts bytes; the other systems count UTF-16 units. */
const lengthOnDisk = (name: string): number => (process.platform === 'linux' ? Buffer.byteLength(name) : name.length);
