import { homedir } from 'node:os';
import { isAbsolute, join, relative, resolve, sep } from 'node:path';

/** A path as a model writes it. "~" is the home folder, or a folder of that name would appear in the project. */
export function resolvePath(cwd: string, path: string): string {
  return resolve(cwd, /^~(?=$|[/\\])/.test(path) ? join(homedir(), path.slice(1)) : path);
}

/** Says in the model's own words that there is no such file. */
export function explainMissing(path: string): (error: NodeJS.ErrnoException) => never {
  return (error) => {
    throw error.code === 'ENOENT' || error.code === 'ENOTDIR' ? new Error(`${path} does not exist.`) : error;
  };
}

/** The path as the model can hand it to the next tool: relative when it is inside `cwd`. */
export function displayPath(cwd: string, path: string): string {
  const inside = relative(cwd, path);
  if (/^\.\.(?=$|[/\\])/.test(inside) || isAbsolute(inside)) return path;
  return inside.split(sep).join('/') || '.';
}
