import { dirname } from 'node:path';
import { atomicFile, changeMode, sweepStaged } from '../../kernel/atomic-file.js';
import { confinedPath } from '../../kernel/managed-path.js';
import { type BundleFile, invalid, safePath } from './bundle-format.js';

/** There can be thousands of files, and each one waits for the disk several times. */
const WRITTEN_AT_ONCE = 32;

/** Writes files below `folder`. When it fails, nothing of it goes on. */
export async function copyFiles(files: readonly BundleFile[], folder: string): Promise<void> {
  const swept = new Set<string>();
  const copy = async ({ path, data, executable }: BundleFile) => {
    const target = await confinedPath(folder, safePath(path).split('/'), true, () =>
      invalid('Symlink in import destination', path),
    );
    if (!swept.has(dirname(target))) {
      swept.add(dirname(target));
      await sweepStaged(target); // of an import that was killed
    }
    await atomicFile(target, Buffer.from(data, 'base64'));
    await changeMode(target, executable ? 0o700 : 0o600);
  };
  for (let start = 0; start < files.length; start += WRITTEN_AT_ONCE) {
    const copies = await Promise.allSettled(files.slice(start, start + WRITTEN_AT_ONCE).map(copy));
    for (const copied of copies) if (copied.status === 'rejected') throw copied.reason;
  }
}
