import { chmod, lstat, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { failedWith } from './errors.js';

/**
 * Removes a file, or a folder with all that is in it; nothing there is fine too. Links are removed, not followed. Folders
 * without write permission, as some package caches make them, don't stop it.
 */
export async function removeTree(path: string): Promise<void> {
  try {
    await rm(path, { recursive: true, force: true, maxRetries: 3 });
  } catch (error) {
    if (!failedWith(error, 'EACCES', 'EPERM')) throw error;
    await openFolders(path);
    await rm(path, { recursive: true, force: true });
  }
}

async function openFolders(path: string): Promise<void> {
  if (!(await lstat(path)).isDirectory()) return;
  await chmod(path, 0o700);
  for (const name of await readdir(path)) await openFolders(join(path, name));
}
