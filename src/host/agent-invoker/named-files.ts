import { readdir } from 'node:fs/promises';
import { isAbsolute, join, posix, resolve } from 'node:path';
import { speakOf } from '../../contracts/executions/users-words.js';
import { isGiven } from '../../executions/service.js';
import { isInside } from '../../kernel/canonical-path.js';
import { entryAt } from '../../kernel/managed-path.js';
import type { Asking } from './asking.js';
import { isFolderNamed } from './new-powers.js';
import { wishesOfUser, wordsOfUser } from './said.js';

/**
 * Whether the request names a file of the user that the run was not given, or another computer. Some operations read files
 * themselves, where the agent's own tools would refuse.
 */
export async function namesForeignFile(asking: Asking): Promise<boolean> {
  const { operation, input, run } = asking;
  const { agentContext: context, outputDirectory: outputs } = run;
  if (!context) return false;
  const [written, usersWords] = await Promise.all([wordsOfUser(asking), wishesOfUser(asking)]);
  const isOwn = (file: string) => isInside(context.cwd, file) || (outputs !== undefined && isInside(outputs, file));
  const isOpen = (file: string) => isOwn(file) || isGiven({ ...context, usersWords }, file);
  if (operation === 'syslog.analyze') return !isOpen(join(run.workspaceDirectory ?? '', String(input.path)));

  const places = await placesIn(Array.isArray(input.args) ? input.args.map(String) : []);
  const isAllowed = async (place: string) => {
    if (speakOf(written, place)) return true;
    const file = isAbsolute(place) ? resolve(place) : undefined;
    return file !== undefined && (isOwn(file) || (isOpen(file) && !!(await entryAt(file).catch(() => undefined))));
  };
  return (await Promise.all(places.map(isAllowed))).includes(false);
}

/**
 * Where the words of a command can lead out of the folder in which its program works: a way up, a folder of somebody, another
 * computer, and a path from the root. Each place reaches to the end of its word, since names can hold blanks and any mark.
 */
const places =
  /(?<!\.)\.\.(?![\w.])|~\w*[/\\]|(?<![\w+.-])[\w+.-]+:[/\\]|(?<![\w.-])[\w-]+(?:\.[\w-]+)*\.[a-z]{2,}(?=:\d|[/\\])|[/\\]{2}|[/\\](?<=(?:^-+\w+|[^\w.-]|^).)/gi;

async function placesIn(words: readonly string[]): Promise<string[]> {
  const entries = (await readdir('/')).map((name) => name.toLowerCase());
  /** Devices have paths, too, such as "/interface/bridge". Theirs is "/system" even on a Mac, but for what the user has there. */
  const isHere = (path: string): boolean => {
    const [, first = '', second] = posix.normalize(path.replaceAll('\\', '/')).toLowerCase().split('/');
    if (first.startsWith('system') && second !== 'volumes') return false;
    return entries.some((name) => first.startsWith(name) && !/[\w.-]/.test(first.charAt(name.length)));
  };
  return words.flatMap((word) =>
    [...word.matchAll(places)].flatMap(({ index, 0: mark }) => {
      const place = word.slice(index);
      return mark.length > 1 || isHere(place) ? place : [];
    }),
  );
}

/** Whether the request moves the work into a folder that the user does not name: agents would write among other files. */
export async function movesUnasked(asking: Asking): Promise<boolean> {
  const { workspaceDirectory, outputDirectory } = asking.input;
  const folders = [workspaceDirectory, outputDirectory].flatMap((folder) => String(folder ?? '').trim() || []);
  const words = await wishesOfUser(asking);
  const named = await Promise.all(folders.map((folder) => isFolderNamed(words, folder)));
  return named.includes(false);
}
