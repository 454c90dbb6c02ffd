import { randomUUID } from 'node:crypto';
import { mkdir, readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { moveOver } from '../../kernel/atomic-file.js';
import { entryAt } from '../../kernel/managed-path.js';
import { pathRefusal } from '../../kernel/output-root.js';
import { removeTree } from '../../kernel/remove-tree.js';
import type { OutputFolder } from '../output-folder.js';
import { MAX_PATH_CHARS } from '../output-path.js';
import { tellUnchanged, uncertainRefusal } from '../refusals.js';

/** "deleted" is out of reach for everybody; files of removed agents can still be read. */
type ArchiveArea = 'deleted' | 'removed';

const failed = tellUnchanged('Output could not be moved. Original files were restored.');

/** Moves files with what is known of them into a folder of their own, which it gives: all, or none. */
export async function archiveFiles(folder: OutputFolder, paths: readonly string[], area: ArchiveArea): Promise<string> {
  const id = randomUUID();
  const place = `${area}/${id}`;
  if (paths.length === 0) return place;
  const files = paths.map((path) => ({ path, archivePath: `${place}/${path}` }));
  if (area === 'removed' && files.some(({ archivePath }) => archivePath.length > MAX_PATH_CHARS)) throw pathRefusal();

  const manifest = await folder.manifest.read();
  const known = files.flatMap((file) => {
    const entry = manifest.files.get(file.path);
    return entry ? [{ ...file, entry }] : [];
  });
  const changes = [
    ...known.map(({ path }) => [path, null] as const),
    ...known.map(({ archivePath, entry }) => [archivePath, { ...entry, path: archivePath }] as const),
  ];
  // What is staged stays there from first to last: a later start finds it and brings the files back.
  const staged = await folder.manifest.stage(id, manifest, { files: changes }).catch(failed);
  try {
    for (const { path, archivePath } of files) await moveToArchive(folder, path, archivePath);
    await staged.commit();
    folder.onMoved();
    return place;
  } catch (error) {
    await returnFiles(folder.root, place).catch((cause) => {
      const detail = `Output recovery is incomplete. Inspect ${place} before retrying.`;
      throw Object.assign(uncertainRefusal(detail, place), { cause });
    });
    await staged.discard();
    return failed(error);
  }
}

async function moveToArchive(folder: OutputFolder, path: string, archivePath: string): Promise<void> {
  const { path: file } = await folder.find(path);
  const archive = await folder.walk(archivePath.split('/'), true);
  if (archive.entry) throw new Refusal('OUTPUT_WRITE_FAILED', 'Archive destination already exists.');
  await moveOver(file, archive.path);
}

/** Brings back what was moved into an archive. Where something else stands by now, the archive keeps its file. */
export async function returnFiles(root: string, place: string): Promise<void> {
  const archive = join(root, place);
  if (!(await entryAt(archive))) return;
  let isEmptied = true;
  for (const entry of await readdir(archive, { recursive: true, withFileTypes: true })) {
    if (entry.isDirectory()) continue;
    const archived = join(entry.parentPath, entry.name);
    const original = join(root, archived.slice(archive.length));
    if (await entryAt(original)) {
      isEmptied = false;
    } else {
      await mkdir(dirname(original), { recursive: true, mode: 0o700 });
      await moveOver(archived, original);
    }
  }
  if (isEmptied) await removeTree(archive).catch(() => {}); // empty folders harm nobody
}
