import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissing } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { isStateName } from '../kernel/output-root.js';
import type { OutputFile, OutputFolder } from './output-folder.js';
import { isOutputPath } from './output-path.js';

export interface Tree {
  readonly files: readonly OutputFile[];
  /** Each behind those inside it. */
  readonly folders: readonly string[];
}

const empty: Tree = { files: [], folders: [] };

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
  const entries = await readdir(absolute, { withFileTypes: true }).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  const trees = entries.map(async (entry): Promise<Tree> => {
    const path = directory === '' ? entry.name : `${directory}/${entry.name}`;
    if (entry.name === 'deleted' || isStateName(entry.name) || isSkipped(path) || !isOutputPath(path)) return empty;
    if (entry.isDirectory()) {
      const { files, folders } = await treeBelow(folder, path, isSkipped);
      return { files, folders: [...folders, path] };
    }
    const place = join(absolute, entry.name);
    const stats = await entryAt(place);
    return stats?.isFile() ? { files: [{ path, absolute: place, entry: stats }], folders: [] } : empty;
  });
  const found = await Promise.all(trees);
  return { files: found.flatMap(({ files }) => files), folders: found.flatMap(({ folders }) => folders) };
}
