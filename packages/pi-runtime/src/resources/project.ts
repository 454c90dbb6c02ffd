import { stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';

/** The folders from the root of the repository that holds `folder` down to it; without a repository, only itself. */
export async function projectFolders(folder: string): Promise<string[]> {
  const folders: string[] = [];
  for (let current = folder; ; current = dirname(current)) {
    folders.unshift(current);
    if (await isRepository(current)) return folders;
    if (dirname(current) === current) return [folder];
  }
}

const isRepository = (folder: string) =>
  stat(join(folder, '.git')).then(
    () => true,
    () => false,
  );
