import { isAbsolute } from 'node:path';
import { isStateName, pathRefusal } from '../kernel/output-root.js';
import { cutText } from '../kernel/text.js';

/** What the store keeps for itself in an output folder. */
export const STATE_FOLDER = '.ruravo';

const MAX_LIVE_CHARS = 240;
/** The longest path. Files of removed agents lie deeper than they were written. */
export const MAX_PATH_CHARS = 1_024;
const MAX_NAME_LENGTH = 255;

/** The names on the way to an output. Refuses what leads out of the output folder, into its archives or nowhere. */
export function outputSegments(path: string): string[] {
  const segments = path.split('/');
  const fault = faultOf(path, segments) ?? segments.map(faultOfName).find((found) => found !== undefined);
  if (fault) throw pathRefusal(fault);
  return segments;
}

function faultOf(path: string, [first = '']: readonly string[]): string | undefined {
  const maxChars = first === 'removed' ? MAX_PATH_CHARS : MAX_LIVE_CHARS;
  if (path.length > maxChars) return `The path has ${path.length} characters. Use at most ${maxChars}.`;
  if (isAbsolute(path)) return 'The path is absolute. Begin it with a name inside the output folder.';
  if (first.toLowerCase() === 'deleted') return '"deleted" keeps earlier versions. Use another folder.';
  return undefined;
}

function faultOfName(name: string): string | undefined {
  const [sign] = /[\\:]/.exec(name) ?? [];
  if (sign) return `"${sign}" cannot stand in a name. Separate folders with "/".`;
  // Half a character would have another name on the disk.
  if (/\p{Surrogate}/u.test(name) || [...name].some((character) => character < ' ')) {
    return 'A name holds a character that cannot be seen. Write it again.';
  }
  if (name === '') return 'A name is missing beside a "/".';
  if (name === '.' || name === '..') return `"${name}" leads elsewhere. Write the path without it.`;
  if (/[. ]$/.test(name)) return `"${shortened(name)}" ends with a dot or a blank. Leave that out.`;
  if (isStateName(name)) return `"${shortened(name)}" is kept for the application. Use another name.`;
  if (lengthOnDisk(name) > MAX_NAME_LENGTH) return `"${shortened(name)}" is too long for the disk. Use a shorter name.`;
  return undefined;
}

const shortened = (name: string): string => cutText(name, { units: 60 });

/** Earlier versions and what was deleted lie where no output path leads. */
export const isArchived = (path: string): boolean => path.startsWith('deleted/');

export function isOutputPath(path: string): boolean {
  try {
    return outputSegments(path).length > 0;
  } catch {
    return false;
  }
}

/** Linux counts bytes; the other systems count UTF-16 units. */
const lengthOnDisk = (name: string): number => (process.platform === 'linux' ? Buffer.byteLength(name) : name.length);
