import { link, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { atomicFile, changeMode } from '../../kernel/atomic-file.js';
import { chunks } from '../../kernel/group.js';
import { sha256 } from '../../kernel/json.js';
import { entryAt, managedPath } from '../../kernel/managed-path.js';
import { mapsAsObjects } from '../../kernel/records.js';
import { filePieces } from '../../kernel/regular-file.js';
import { readSmallFile } from '../../kernel/small-file.js';
import { textFile } from '../../kernel/text-file.js';
import type { OwnFile } from './resource-files.js';

interface Version {
  readonly resources: ReadonlyMap<string, string>;
  readonly files: readonly OwnFile[];
}

const AT_ONCE = 16;

/**
 * Writes texts, and the agent's own files that are more than texts, into a folder that is named after them, and gives its
 * path. Folders of earlier versions stay: a run may still use them.
 */
export async function versionFolder(directory: string, { resources, files }: Version): Promise<string> {
  const name = sha256(JSON.stringify([resources, files.map(({ path, stamp }) => [path, stamp])], mapsAsObjects));
  const folder = `harness-resources/${name}`;
  const copied = new Set(files.flatMap(({ path, isText }) => (isText ? [] : [path])));
  const keepText = async ([path, text]: readonly [string, string]) => {
    if (copied.has(path) || readSmallFile(join(directory, folder, path))?.toString() === text) return; // as a rule
    const file = await managedPath(directory, `${folder}/${path}`, true);
    if ((await textFile(file, Number.POSITIVE_INFINITY)) !== text) await atomicFile(file, text);
  };
  for (const some of chunks([...resources], AT_ONCE)) await Promise.all(some.map(keepText));
  const keepFile = (own: OwnFile) => keepOwn(directory, own, `${folder}/${own.path}`);
  for (const some of chunks(files, AT_ONCE)) await Promise.all(some.map(keepFile));
  return join(directory, folder);
}

async function keepOwn(directory: string, own: OwnFile, path: string): Promise<void> {
  const { bytes, mode, isText, stamp } = own;
  const target = await managedPath(directory, path, true);
  const kept = await entryAt(target);
  if (!isText && Number(kept?.size) !== bytes) {
    // What is no text can be large, so all versions share one copy.
    const copy = await managedPath(directory, `harness-resources/files/${sha256(stamp)}`, true);
    if (Number((await entryAt(copy))?.size) !== bytes) await atomicFile(copy, filePieces(own.file));
    await rm(target, { force: true });
    await link(copy, target).catch(() => atomicFile(target, filePieces(own.file))); // some disks know no links
  }
  if (!kept || (Number(kept.mode) & 0o777) !== mode) await changeMode(target, mode);
}
