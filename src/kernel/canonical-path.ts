import { realpathSync } from 'node:fs';
import { realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join, relative, sep } from 'node:path';
import { isMissing } from './errors.js';

/** The path with every link resolved, as far as it exists. */
export async function canonicalPath(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    const parent = dirname(path);
    if (!isMissing(error) || parent === path) throw error;
    return join(await canonicalPath(parent), basename(path));
  }
}

/** `canonicalPath` at once, for programs that have nobody else to serve. */
export function canonicalPathSync(path: string): string {
  try {
    return realpathSync(path);
  } catch (error) {
    const parent = dirname(path);
    if (!isMissing(error) || parent === path) throw error;
    return join(canonicalPathSync(parent), basename(path));
  }
}

/** People write "~" for their own folder. */
export const inFull = (path: string): string => path.replace(/^~(?=$|[/\\])/, () => homedir());

/** Whether `path` is `folder` or lies below it, judged by the texts alone. */
export function isInside(folder: string, path: string): boolean {
  const way = relative(folder, path);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}
