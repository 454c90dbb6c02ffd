import { randomUUID } from 'node:crypto';
import { readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { UuidSchema } from '../contracts/identifiers.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { entryAt } from '../kernel/managed-path.js';
import { readManifest } from './manifest/manifest-file.js';
import type { OutputFolder } from './output-folder.js';
import { STATE_FOLDER } from './output-path.js';
import { returnFiles } from './removal/archive.js';
import { type Publication, stagePath, versionChange, withdrawVersion } from './version.js';

/**
 * Finishes or undoes what a killed process has left half done. Every change stages its manifest before it touches a file,
 * under an id that its archive has too.
 */
export async function recoverFolder(folder: OutputFolder): Promise<void> {
  const { path: state, entry } = await folder.walk([STATE_FOLDER]);
  if (!entry?.isDirectory()) return;
  for (const name of await readdir(state)) {
    const id = name.replace(/\.tmp$/, '');
    if (id === name || !UuidSchema.safeParse(id).success) continue;
    await recoverChange(folder, id, join(state, name));
    await rm(join(state, name), { force: true });
  }
}

async function recoverChange(folder: OutputFolder, id: string, staged: string): Promise<void> {
  const manifest = await readManifest(staged).catch((error) => {
    if (error instanceof SyntaxError) return undefined; // cut off while it was written, so nothing had begun
    throw error;
  });
  if (!manifest) return;
  const [, written] = [...manifest.files].find(([, { revision }]) => revision === id) ?? [];
  const receipts = [...manifest.receipts].filter(([, { result }]) => result.revision === id);
  if (written) await recoverVersion(folder, written, receipts);
  else for (const area of ['deleted', 'removed']) await returnFiles(folder.root, `${area}/${id}`);
}

async function recoverVersion(
  folder: OutputFolder,
  result: OutputWriteResultSchema,
  receipts: Publication['receipts'],
): Promise<void> {
  if (!(await isPublished(folder, result))) return withdrawVersion(folder, result, false);
  const manifest = await folder.manifest.read();
  if (manifest.files.get(result.path)?.revision === result.revision) return; // an earlier recovery was cut short at its very end
  const change = versionChange(manifest, result, receipts);
  await (await folder.manifest.stage(randomUUID(), manifest, change)).commit();
}

async function isPublished({ root, hashes }: OutputFolder, result: OutputWriteResultSchema): Promise<boolean> {
  const target = join(root, result.path);
  if (await entryAt(stagePath(target, result))) return false;
  if (result.archivePath !== null) return (await entryAt(join(root, result.archivePath))) !== undefined;
  const entry = await entryAt(target);
  return entry?.isFile() === true && (await hashes.of(target, entry)) === result.sha256;
}
