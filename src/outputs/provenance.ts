import { lstat } from 'node:fs/promises';
import { dirname, join, relative, resolve, sep } from 'node:path';
import { type ConnectionBindingsSchema, mergeConnectionSources } from '../contracts/connections/connection-bindings.js';
import { isInside } from '../kernel/canonical-path.js';
import { failedWith } from '../kernel/errors.js';
import type { OutputFolder } from './output-folder.js';
import { outputSegments, STATE_FOLDER } from './output-path.js';

/** The accounts whose data went into a file, or into anything below a folder; with an empty path, into anything at all. */
export async function connectionSources(folder: OutputFolder, path: string): Promise<ConnectionBindingsSchema> {
  if (path !== '') outputSegments(path);
  const { files } = await folder.manifest.read();
  const named = Array.from(files).filter(([key]) => path === '' || `${key}/`.startsWith(`${path}/`));
  return mergeConnectionSources(
    [],
    named.flatMap(([, { attribution }]) => attribution.connectionSources ?? []),
  );
}

/** The output folder that a file of the workspace lies in, if any, with its path there. */
export async function outputFolderOf(
  file: string,
  workspace: string,
): Promise<{ root: string; path: string } | undefined> {
  const [absolute, top] = [resolve(file), resolve(workspace)];
  if (!isInside(top, absolute)) return undefined;
  for (let folder = absolute; ; folder = dirname(folder)) {
    if (await hasManifest(folder)) {
      return { root: folder, path: relative(folder, absolute).split(sep).join('/') };
    }
    if (folder === top) return undefined;
  }
}

async function hasManifest(folder: string): Promise<boolean> {
  try {
    return (await lstat(join(folder, STATE_FOLDER, 'manifest.json'))).isFile();
  } catch (error) {
    if (failedWith(error, 'ENOENT', 'ENOTDIR')) return false;
    throw error;
  }
}
