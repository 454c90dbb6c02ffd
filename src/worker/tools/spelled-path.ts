import { basename, dirname, join } from 'node:path';
import type { GuardedFiles } from './guarded-files.js';

/** Models write a plain space and a plain apostrophe where a name, such as that of a screenshot on a Mac, has special ones. */
const plain = (name: string): string => name.normalize('NFKC').replace(/[‘’]/g, "'");

/** The path of the one file whose name looks the same, when there is none of this very name. */
export async function spelledPath(files: Pick<GuardedFiles, 'lacks' | 'namesIn'>, path: string): Promise<string> {
  if (!(await files.lacks(path))) return path;
  const names = await files.namesIn(dirname(path)).catch(() => []);
  const [name, ...others] = names.filter((name) => plain(name) === plain(basename(path)));
  return name === undefined || others.length > 0 ? path : join(dirname(path), name);
}
