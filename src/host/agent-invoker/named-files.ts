import { readdir } from 'node:fs/promises';
import { isAbsolute, join, posix, resolve } from 'node:path';
import { speakOf } from '../../contracts/executions/users-words.js';
import { isGiven } from '../../executions/service.js';
import { isInside } from '../../kernel/canonical-path.js';
import { entryAt } from '../../kernel/managed-path.js';
import type { Asking } from './asking.js';
import { wordsOfUser } from './said.js';

/** What of the user's the run may use: what lies in its own folders, was given to it, or is named in the conversation. */
async function accessOf(asking: Asking) {
  const { agentContext: context, outputDirectory: outputs } = asking.run;
  const usersWords = await wordsOfUser(asking);
  const isOwn = (file: string) =>
    (!!context && isInside(context.cwd, file)) || (outputs !== undefined && isInside(outputs, file));
  const isOpen = (file: string) => isOwn(file) || (!!context && isGiven({ ...context, usersWords }, file));
  return { isOwn, isOpen, usersWords };
}

/** The log that the request reads by itself, when the agent's own tools would not read it. */
export async function foreignLogIn(asking: Asking): Promise<string | undefined> {
  const { isOpen } = await accessOf(asking);
  const path = join(asking.run.workspaceDirectory ?? '', String(asking.input.path));
  return isOpen(path) ? undefined : path;
}

/** Whether a command for devices names a file of the user that the run was not given, or another computer. */
export async function namesForeignPlace(asking: Asking): Promise<boolean> {
  const { args } = asking.input;
  const { isOwn, isOpen, usersWords } = await accessOf(asking);
  const isAllowed = async (place: string) => {
    if (speakOf(usersWords, place)) return true;
    const file = isAbsolute(place) ? resolve(place) : undefined;
    return file !== undefined && (isOwn(file) || (isOpen(file) && !!(await entryAt(file).catch(() => undefined))));
  };
  const places = await placesIn(Array.isArray(args) ? args.map(String) : []);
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
