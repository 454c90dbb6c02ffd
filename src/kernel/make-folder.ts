import { access, mkdir, stat } from 'node:fs/promises';
import { dirname, parse } from 'node:path';
import { failedWith, isMissing } from './errors.js';

/**
 * Creates a private folder with all that is missing above it; one that is there is fine. For paths that users choose:
 * Node's own way tries for ever where nothing can be created although nothing forbids it, as below /proc. `base` has to be
 * there: when its disk is away, nothing is made in its place.
 */
export async function makeFolder(path: string, base = parse(path).root): Promise<void> {
  try {
    if (path === base) await access(path);
    else await mkdir(path, { mode: 0o700 });
  } catch (error) {
    if (failedWith(error, 'EEXIST') && (await stat(path)).isDirectory()) return;
    if (!isMissing(error) || path === base) throw error;
    await makeFolder(dirname(path), base);
    await mkdir(path, { mode: 0o700 }).catch((second) => {
      if (!failedWith(second, 'EEXIST')) throw second; // another call made it meanwhile
    });
  }
}

/** Whether a folder can be reached there, be it through a link. */
export const isFolder = (path: string): Promise<boolean> =>
  stat(path).then(
    (entry) => entry.isDirectory(),
    () => false,
  );
