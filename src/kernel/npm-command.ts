import { dirname, join } from 'node:path';
import { entryAt } from './managed-path.js';
import { windowsProgram } from './windows-program.js';

/** The program that runs npm, and its first arguments: npm as it came with this Node or, where it is installed apart, any. */
export async function npmCommand(): Promise<readonly [program: string, ...args: string[]]> {
  const bin = dirname(process.execPath);
  for (const place of [join(bin, '..', 'lib'), bin]) {
    const path = join(place, 'node_modules', 'npm', 'bin', 'npm-cli.js');
    if (await entryAt(path)) return [process.execPath, path];
  }
  return ['npm'];
}

/**
 * Variables with which npm runs no scripts of packages. Version 10, which comes with Node 20 and 22, runs "prepare" of
 * packages from repositories all the same, so its shell is a program that does nothing. On Windows that one fails, and the
 * installation with it.
 */
export const withoutScripts = {
  npm_config_ignore_scripts: 'true',
  npm_config_script_shell: process.platform === 'win32' ? windowsProgram('System32', 'hostname.exe') : '/usr/bin/true',
};
