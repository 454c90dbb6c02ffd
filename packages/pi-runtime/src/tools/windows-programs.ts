import { existsSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';

// Windows looks for a bare name in the current folder first, which may be a project that others have written.

/** A program that comes with Windows. */
export const windowsProgram = (...path: string[]): string => join(process.env.SystemRoot ?? 'C:\\Windows', ...path);

/** The program that a bare name means, from the folders of the search path alone. */
export function findOnPath(name: string, { PATH = '', PATHEXT = '.COM;.EXE;.BAT;.CMD' }: NodeJS.ProcessEnv) {
  const endings = ['', ...PATHEXT.toLowerCase().split(';')].filter((ending) => ending || /\.\w+$/.test(name));
  return foldersOf(PATH)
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
