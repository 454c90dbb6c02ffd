import { basename, resolve } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { speakOf } from '../../contracts/executions/users-words.js';
import { isInside } from '../../kernel/canonical-path.js';

/** The files and folders of the user that a run can read. */
export const givenFolders = ({ cwd, inputs = [], coding }: AgentContext): string[] => [
  ...inputs.map((input) => resolve(cwd, input)).filter((path) => !isInside(cwd, path)),
  ...(coding ? [coding.projectDirectory] : []),
];

/** Whether the user has given the run this file: as an input, or by its name in the request. */
export function isGiven(context: AgentContext, file: string): boolean {
  if (context.coding || givenFolders(context).some((folder) => isInside(folder, file))) return true;
  const { actsForUser, usersWords = '', plannedWords = '' } = context;
  const words = `${actsForUser ? usersWords : ''}\n${plannedWords}`;
  return [file, basename(file)].some((name) => speakOf(words, name));
}
