import { dirname, join } from 'node:path';
import { entryAt } from './managed-path.js';

/** The program that runs npm, and its first arguments: npm as it came with this Node or, where it is installed apart, any. */
export async function npmCommand(): Promise<readonly [program: string, ...args: string[]]> {
  const bin = dirname(process.execPath);
  for (const place of [join(bin, '..', 'lib'), bin]) {
    const path = join(place, 'node_modules', 'npm', 'bin', 'npm-cli.js');
    if (await entryAt(path)) return [process.execPath, path];
  }
  return ['npm'];
}
