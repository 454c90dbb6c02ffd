import { basename, resolve } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { isInside } from '../../kernel/canonical-path.js';

/** The files and folders of the user that a run can read. */
export const givenFolders = ({ cwd, inputs = [], coding }: AgentContext): string[] => [
  ...inputs.map((input) => resolve(cwd, input)).filter((path) => !isInside(cwd, path)),
  ...(coding ? [coding.projectDirectory] : []),
];

/** Whether the user has given the run this file: as an input, or by its name in the request. */
export function isGiven(context: AgentContext, file: string): boolean {
  if (context.coding || givenFolders(context).some((folder) => isInside(folder, file))) return true;
  return isNamed(context, file);
}

/** Whether the user, who has begun this run, names the file or folder in the request. */
export const isNamed = ({ actsForUser, usersWords = '' }: Partial<AgentContext>, path: string): boolean =>
  !!actsForUser && isNamedIn(usersWords, basename(path));

/** "notes.txt" is not named by "my-notes.txt" or "notes.txt.log". */
const isNamedIn = (words: string, name: string): boolean =>
  words.split(name).some((before, index, parts) => {
    const after = parts[index + 1];
    return after !== undefined && !/[\w.-]$/.test(before) && !/^(?:[\w-]|\.\w)/.test(after);
  });
