import { mkdir, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { failedWith, isMissing } from './errors.js';

/**
 * Creates a private folder with all that is missing above it; one that is there is fine. For paths that users choose:
 * Node's own way tries for ever where nothing can be created although nothing forbids it, as below /proc.
 */
export async function makeFolder(path: string): Promise<void> {
  try {
    await mkdir(path, { mode: 0o700 });
  } catch (error) {
    if (failedWith(error, 'EEXIST') && (await stat(path)).isDirectory()) return;
    if (!isMissing(error) || dirname(path) === path) throw error;
    await makeFolder(dirname(path));
    await mkdir(path, { mode: 0o700 }).catch((second) => {
      if (!failedWith(second, 'EEXIST')) throw second; // another call made it meanwhile
    });
  }
}
