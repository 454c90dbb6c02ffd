import { constants } from 'node:fs';
import { access, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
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

const isWindows = process.platform === 'win32';
const idle = isWindows ? windowsProgram('System32', 'hostname.exe') : '/usr/bin/true';

/**
 * Gives variables with which npm runs no scripts of packages. Version 10, which comes with Node 20 and 22, runs "prepare" of
 * packages from repositories all the same, so its shell is a program that does nothing. On Windows that one fails, and the
 * installation with it. Version 9, which Debian 13 has, takes the first "sh" of the path for it, whatever it is told.
 */
export async function withoutScripts<T>(run: (variables: NodeJS.ProcessEnv) => Promise<T>): Promise<T> {
  const variables = { npm_config_ignore_scripts: 'true', npm_config_script_shell: idle };
  if (isWindows) return run(variables);
  const folder = await mkdtemp(join(tmpdir(), 'ulmira-npm-'));
  try {
    const shell = join(folder, 'sh');
    // Not a mere link: some systems have one program for many names, which a link would turn into a shell.
    await writeFile(shell, `#!${idle}\n`, { mode: 0o700 });
    await access(shell, constants.X_OK).catch(async () => {
      await rm(shell); // nothing in this folder may be run, but what it leads to may
      await symlink(idle, shell);
    });
    return await run({ ...variables, PATH: [folder, process.env.PATH].join(delimiter) });
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
