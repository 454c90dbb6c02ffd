import { isAbsolute, join, resolve } from 'node:path';
import { usersWordsIn } from '../../contracts/executions/users-words.js';
import { isGiven, isNamed } from '../../executions/service.js';
import { isInside } from '../../kernel/canonical-path.js';
import { entryAt } from '../../kernel/managed-path.js';
import type { Asking } from './asking.js';

/**
 * Whether the request names a file of the user that the run was not given. Some operations read files themselves, where the
 * agent's own tools would refuse.
 */
export async function namesForeignFile(asking: Asking): Promise<boolean> {
  const { agentContext: context, outputDirectory: outputs } = asking.run;
  const files = await namedFiles(asking);
  if (!context || files.length === 0) return false;
  const usersWords = await wordsOfUser(asking);
  const isShared = (file: string) => isInside(context.cwd, file) || (outputs !== undefined && isInside(outputs, file));
  return !files.every((file) => isShared(file) || isGiven({ ...context, usersWords }, file));
}

/** Whether the request moves the work into a folder that the user does not name: agents would write among other files. */
export async function movesUnasked(asking: Asking): Promise<boolean> {
  const { workspaceDirectory, outputDirectory } = asking.input;
  const folders = [workspaceDirectory, outputDirectory].flatMap((folder) => String(folder ?? '').trim() || []);
  if (folders.length === 0) return false;
  const named = { ...asking.context, usersWords: await wordsOfUser(asking) };
  return !folders.every((folder) => isNamed(named, folder));
}

/** What the user has said to the agent lately in this conversation: a mere "yes" follows on the name. */
async function wordsOfUser({ context, run, services }: Asking): Promise<string> {
  const { agents, records } = services;
  const { defaultTask } = await agents.get(run.target.id);
  const { executions } = await records.list({ agentId: run.target.id, offset: 0 });
  const others = executions.filter(({ id, sessionId }) => id !== run.id && sessionId === context.sessionId);
  const earlier = await Promise.all(others.map(({ id }) => records.readSnapshot(id)));
  const turns = [{ context, prompt: run.prompt }, ...earlier.filter((snapshot) => snapshot !== null)];
  const words = turns.map(
    ({ context: { actsForUser, usersWords = '' }, prompt }) =>
      actsForUser && prompt !== defaultTask ? usersWords : '', // its own task, the agent can have written
  );
  return [...words, ...run.addedWords.map(usersWordsIn)].join('\n');
}

async function namedFiles({ operation, input, run }: Asking): Promise<string[]> {
  if (operation === 'syslog.analyze') return [join(run.workspaceDirectory ?? '', String(input.path))];
  const words = Array.isArray(input.args) ? input.args.map(String) : [];
  const paths = words.map((word) => word.replace(/^[^/\\]*=/, '').replace(/^file:\/\//i, '')).filter(isAbsolute);
  // What devices call a path means nothing here.
  const entries = await Promise.all(paths.map((path) => entryAt(path).catch(() => undefined)));
  return paths.filter((_path, index) => entries[index]?.isDirectory() === false).map((path) => resolve(path));
}
