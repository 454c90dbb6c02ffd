import { link, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { copyNewFile, moveOver } from '../kernel/atomic-file.js';
import { isMissing } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { removeTree } from '../kernel/remove-tree.js';
import type { Change } from './manifest/entries.js';
import type { Manifest, ManifestChange, ReceiptSchema } from './manifest/manifest.js';
import type { OutputFolder } from './output-folder.js';
import { tellUnchanged, uncertainRefusal } from './refusals.js';

/** Where a new version of a file is, and the one before it. */
export type Version = Pick<OutputWriteResultSchema, 'path' | 'revision' | 'archivePath'>;

export interface Publication {
  readonly result: OutputWriteResultSchema;
  /** Answers the request when it is repeated. */
  readonly receipts: readonly Change<ReceiptSchema>[];
  readonly bytes: Uint8Array;
  /** Refuses when the version is no longer wanted. */
  readonly refuseIfCancelled: () => void;
}

const failed = tellUnchanged('Output could not be published. Previous live content was preserved.');

/**
 * Puts a new version into place, or leaves everything as it was. Until one rename replaces it the old version stands, and
 * the staged manifest, which is there from first to last, tells a later start what was going on; see `recovery.ts`.
 */
export async function publishVersion(
  folder: OutputFolder,
  manifest: Manifest,
  { result, receipts, bytes, refuseIfCancelled }: Publication,
): Promise<void> {
  const target = join(folder.root, result.path);
  const change = versionChange(manifest, result, receipts);
  const staged = await folder.manifest.stage(result.revision, manifest, change).catch(failed);
  let isPublished = false;
  try {
    await writeFile(stagePath(target, result), bytes, { flag: 'wx', mode: 0o600, flush: true });
    refuseIfCancelled();
    await folder.find(result.path); // refuses a link that has appeared meanwhile
    if (result.archivePath !== null) await keepOldVersion(folder, target, result.archivePath);
    refuseIfCancelled();
    await moveOver(stagePath(target, result), target);
    isPublished = true;
    await staged.commit();
  } catch (error) {
    await withdrawVersion(folder, result, isPublished).then(staged.discard, (cause) => {
      if (!isPublished) return; // the old version stands, and the next use of the folder clears the rest away
      const place = result.archivePath ?? result.path;
      const detail = `Publication and restoration failed. Inspect ${place} before retrying.`;
      throw Object.assign(uncertainRefusal(detail, place), { cause });
    });
    failed(error);
  }
}

export function versionChange(
  manifest: Manifest,
  result: OutputWriteResultSchema,
  receipts: Publication['receipts'],
): ManifestChange {
  const previous = manifest.files.get(result.path);
  return {
    files: [
      [result.path, result],
      ...(result.archivePath !== null && previous ? [[result.archivePath, previous] as const] : []),
    ],
    receipts,
  };
}

export const stagePath = (target: string, { revision }: Version): string =>
  join(dirname(target), `.ruravo-${revision}.tmp`);

/** The archive gets a second name of the file, or a copy where the disk knows no such names. */
async function keepOldVersion(folder: OutputFolder, target: string, archivePath: string): Promise<void> {
  const { path: archive } = await folder.walk(archivePath.split('/'), true);
  await link(target, archive).catch(() => copyNewFile(target, archive));
}

/**
 * Undoes what was done for a version, wherever it stopped. Its staged file goes last: as long as that is there, the version
 * has not been published.
 */
export async function withdrawVersion({ root }: OutputFolder, version: Version, isPublished: boolean): Promise<void> {
  const target = join(root, version.path);
  if (version.archivePath !== null) {
    // Until the old version is replaced both its names are one file, and renaming would do nothing.
    if (isPublished || !(await entryAt(target)))
      await moveOver(join(root, version.archivePath), target).catch(unlessMissing);
    await removeTree(join(root, 'deleted', version.revision));
  } else if (isPublished) {
    await rm(target);
  }
  await rm(stagePath(target, version), { force: true });
}

function unlessMissing(error: unknown): void {
  if (!isMissing(error)) throw error;
}
