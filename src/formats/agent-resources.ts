import { readdir } from 'node:fs/promises';
import { isStaged } from '../kernel/atomic-file.js';
import { managedEntry } from '../kernel/managed-path.js';
import { stampOf } from '../kernel/regular-file.js';
import { skillMetadata } from './skill-metadata.js';

/** What an agent's instructions, skills and scripts may be together. */
export const MAX_RESOURCE_FILES = 256;
export const MAX_RESOURCE_BYTES = 4 * 2 ** 20;

const PLACES = ['AGENTS.md', 'skills', 'scripts'];

/** Whether a file of this name in an agent's folder shapes how the agent works. */
export const isResourcePath = (path: string): boolean => {
  const [place = '', ...below] = path.split('/');
  return PLACES.includes(place) && below.length > 0 === (place !== 'AGENTS.md');
};

/** A file that shapes how the agent works. */
export interface ResourceFile {
  readonly path: string;
  /** The path of the file from the root of the disk. */
  readonly file: string;
  readonly bytes: number;
  /** Who may read, change and run it. */
  readonly mode: number;
  readonly stamp: string;
}

/** What stands among an agent's resources and cannot be one: a link, or a name that leads elsewhere. */
export interface UnusableResource {
  readonly path: string;
  readonly error: unknown;
}

/** The instructions, skills and scripts in an agent's folder, always in the same order. */
export async function* resourceFiles(directory: string): AsyncGenerator<ResourceFile | UnusableResource> {
  for (const name of PLACES) yield* filesAt(directory, name, name);
}

/** `folder` has just been looked at, which leaves one name to check: a thousand files are a thousand looks at the disk. */
async function* filesAt(folder: string, name: string, path: string): AsyncGenerator<ResourceFile | UnusableResource> {
  let names: string[];
  let place: string;
  try {
    const { path: file, entry } = await managedEntry(folder, name);
    if (!entry) return;
    if (!entry.isDirectory()) {
      const mode = Number(entry.mode) & 0o777;
      return yield { path, file, bytes: Number(entry.size), mode, stamp: stampOf(entry) };
    }
    place = file;
    names = (await readdir(file)).sort();
  } catch (error) {
    return yield { path, error };
  }
  for (const each of names) {
    if (isStaged(each) || each === '.git') continue; // a skill may be the clone of a repository
    yield* filesAt(place, each, `${path}/${each}`);
  }
}

/** Throws what is wrong with the text of one resource, in words to correct it. */
export function checkResource(path: string, text: string): void {
  if (path.endsWith('/SKILL.md')) skillMetadata(path, text);
}
