import { chmod } from 'node:fs/promises';
import { join } from 'node:path';
import { atomicFile } from '../kernel/atomic-file.js';
import { sha256 } from '../kernel/json.js';
import { entryAt, managedPath } from '../kernel/managed-path.js';
import { mapsAsObjects } from '../kernel/records.js';
import { filePieces } from '../kernel/regular-file.js';
import { readSmallFile } from '../kernel/small-file.js';
import { textFile } from '../kernel/text-file.js';
import type { OwnFile } from './resource-files.js';

interface Version {
  readonly resources: ReadonlyMap<string, string>;
  readonly files: readonly OwnFile[];
}

/**
 * Writes texts, and the agent's own files that are more than texts, into a folder that is named after them, and gives its
 * path. Folders of earlier versions stay: a run may still use them.
 */
export async function versionFolder(directory: string, { resources, files }: Version): Promise<string> {
  const name = sha256(JSON.stringify([resources, files.map(({ path, stamp }) => [path, stamp])], mapsAsObjects));
  const folder = `harness-resources/${name}`;
  const copied = new Set(files.flatMap(({ path, isText }) => (isText ? [] : [path])));
  for (const [path, text] of resources) {
    if (copied.has(path) || readSmallFile(join(directory, folder, path))?.toString() === text) continue; // as a rule
    const file = await managedPath(directory, `${folder}/${path}`, true);
    if ((await textFile(file, Number.POSITIVE_INFINITY)) !== text) await atomicFile(file, text);
  }
  for (const own of files) await keepOwn(own, await managedPath(directory, `${folder}/${own.path}`, true));
  return join(directory, folder);
}

async function keepOwn({ file, bytes, mode, isText }: OwnFile, target: string): Promise<void> {
  const kept = await entryAt(target);
  if (!isText && Number(kept?.size) !== bytes) await atomicFile(target, filePieces(file));
  if (!kept || (Number(kept.mode) & 0o777) !== mode) await chmod(target, mode);
}
