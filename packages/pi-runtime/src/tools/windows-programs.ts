import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import crossSpawn from 'cross-spawn';

// Windows looks for a bare name in the current folder first, which may be a project that others have written.

/** A program that comes with Windows. */
export const windowsProgram = (...path: string[]): string => join(process.env.SystemRoot ?? 'C:\\Windows', ...path);

/** Starts a program by its path or name. Many are scripts for cmd.exe on Windows, which `spawn` refuses. */
export function spawnOnWindows(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  const path = /[\\/]/.test(program) ? program : findOnPath(program, options.env);
  if (path) return crossSpawn(path, args, { ...options, windowsHide: true });
  throw Object.assign(new Error(`${program} is in no folder of the search path.`), { code: 'ENOENT' });
}

/** Ends a program and all that it started. */
export function killTree(child: ChildProcess): void {
  const end = () => void child.kill(); // without its children, which is better than nothing
  spawn(windowsProgram('System32', 'taskkill.exe'), ['/pid', String(child.pid), '/t', '/f'], {
    windowsHide: true,
    stdio: 'ignore',
  })
    .on('error', end)
    .on('exit', (code) => code !== 0 && end());
}

/** The program that a bare name means, from the folders of the search path alone. */
export function findOnPath(name: string, env: NodeJS.ProcessEnv = process.env): string | undefined {
  // Unlike the environment itself, a copy of it tells upper and lower case apart.
  const variable = (wanted: string) => Object.entries(env).find(([key]) => key.toUpperCase() === wanted)?.[1];
  const PATHEXT = variable('PATHEXT') ?? '.COM;.EXE;.BAT;.CMD';
  const endings = ['', ...PATHEXT.toLowerCase().split(';')].filter((ending) => ending || /\.\w+$/.test(name));
  return foldersOf(variable('PATH') ?? '')
    .flatMap((folder) => endings.map((ending) => join(folder, name + ending)))
    .find((path) => existsSync(path));
}

/** Bash comes with Git. The one that Windows finds by itself belongs to another system, with other files. */
export function findGitBash({ PATH = '', ProgramFiles = 'C:\\Program Files' }: NodeJS.ProcessEnv): string {
  const homes = foldersOf(PATH)
    .filter((folder) => existsSync(join(folder, 'git.exe')))
    .flatMap((folder) => [join(folder, '..'), join(folder, '..', '..')]); // from "cmd" and "mingw64\bin"
  const found = [...homes, join(ProgramFiles, 'Git')]
    .map((home) => join(home, 'bin', 'bash.exe'))
    .find((path) => existsSync(path));
  if (!found) throw new Error('There is no Bash: it comes with Git for Windows. Commands for PowerShell run.');
  return found;
}

const foldersOf = (searchPath: string): string[] =>
  searchPath
    .split(';')
    .map((folder) => folder.replaceAll('"', ''))
    .filter((folder) => isAbsolute(folder));
