import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { isStateName } from '../kernel/output-root.js';
import type { OutputFile, OutputFolder } from './output-folder.js';
import { isOutputPath } from './output-path.js';
import { partByPart } from './part-by-part.js';

export interface Tree {
  readonly files: readonly OutputFile[];
  /** Each folder stands behind those inside it. */
  readonly folders: readonly string[];
}

interface Place {
  readonly path: string;
  readonly absolute: string;
  readonly isFolder: boolean;
}

/**
 * The live files at any depth below a folder, which is the whole output folder for an empty path. Links, archives and what
 * no operation could name are left out.
 */
export async function treeBelow(
  folder: OutputFolder,
  directory: string,
  isSkipped: (path: string) => boolean = () => false,
): Promise<Tree> {
  const absolute = directory === '' ? folder.root : (await folder.find(directory)).path;
  let files: Place[] = [];
  let folders: Place[] = [];
  for (let level: Place[] = [{ path: directory, absolute, isFolder: true }]; level.length > 0; ) {
    const inside = (await partByPart(level, placesIn)).flat();
    const places = inside.filter(({ path }) => !isSkipped(path) && isOutputPath(path));
    level = places.filter(({ isFolder }) => isFolder);
    folders = level.concat(folders);
    files = files.concat(places.filter(({ isFolder }) => !isFolder));
  }
  return { files: (await partByPart(files, fileAt)).flat(), folders: folders.map(({ path }) => path) };
}

async function placesIn({ path, absolute }: Place): Promise<Place[]> {
  const entries = await readdir(absolute, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return entries
    .filter((entry) => (entry.isFile() || entry.isDirectory()) && entry.name !== 'deleted' && !isStateName(entry.name))
    .map((entry) => ({
      path: path === '' ? entry.name : `${path}/${entry.name}`,
      absolute: join(absolute, entry.name),
      isFolder: entry.isDirectory(),
    }));
}

async function fileAt({ path, absolute }: Place): Promise<OutputFile[]> {
  const entry = await entryAt(absolute);
  return entry?.isFile() ? [{ path, absolute, entry }] : [];
}
