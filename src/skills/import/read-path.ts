import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { entryAt } from '../../kernel/managed-path.js';
import { FileRefused, readRegularFile } from '../../kernel/regular-file.js';
import type { SkillFiles } from '../library/skill-files.js';
import { MAX_SKILL_BYTES } from '../limits.js';
import { FileCollection } from './file-collection.js';

/** The last one appears in every folder that macOS has shown, those of skills that are being edited included. */
const skipped = ['.git', 'node_modules', '.DS_Store'];

/** The files of a folder and all folders below it, or the one file that the path leads to. Links are never followed. */
export async function readFolder(root: string): Promise<SkillFiles> {
  const collection = new FileCollection();
  const walk = async (folder: string): Promise<void> => {
    const names = await readdir(join(root, folder));
    for (const name of names.sort()) {
      if (skipped.includes(name)) continue;
      const path = folder ? `${folder}/${name}` : name;
      if ((await kindOf(join(root, path))) === 'folder') await walk(path);
      else collection.add(path, await readFile(join(root, path)));
    }
  };
  await walk('');
  return collection.files;
}

export async function kindOf(path: string): Promise<'file' | 'folder'> {
  const entry = await entryAt(path);
  if (!entry) throw new Error(`There is nothing at ${path}.`);
  if (entry.isSymbolicLink()) throw new Error('Skill folders must not contain symbolic links.');
  if (!entry.isFile() && !entry.isDirectory()) throw new Error('Unsupported skill file.');
  return entry.isFile() ? 'file' : 'folder';
}

export async function readFile(path: string): Promise<Uint8Array> {
  try {
    const file = await readRegularFile(path, MAX_SKILL_BYTES);
    if (file) return file.bytes;
  } catch (error) {
    if (!(error instanceof FileRefused)) throw error;
    throw new Error(error.code === 'too-large' ? 'Skill file exceeds 4 MiB.' : 'Unsupported skill file.');
  }
  throw new Error(`There is nothing at ${path}.`);
}
