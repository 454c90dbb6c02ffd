import { isAbsolute, join, resolve } from 'node:path';
import { isGiven, isNamed } from '../../executions/service.js';
import { isInside } from '../../kernel/canonical-path.js';
import { entryAt } from '../../kernel/managed-path.js';
import type { Asking } from './asking.js';

/**
 * Whether the request names a file of the user that the run was not given. Some operations read files themselves, where the
 * agent's own tools would refuse.
 */
export async function namesForeignFile(asking: Asking): Promise<boolean> {
  const { agentContext: context, outputDirectory: outputs, prompt, target } = asking.run;
  const files = await namedFiles(asking);
  if (!context || files.length === 0) return false;
  const { defaultTask } = await asking.services.agents.get(target.id);
  const usersWords = prompt === defaultTask ? '' : context.usersWords; // its own task, the agent can have written
  const isShared = (file: string) => isInside(context.cwd, file) || (outputs !== undefined && isInside(outputs, file));
  return !files.every((file) => isShared(file) || isGiven({ ...context, usersWords }, file));
}

/** Whether the request moves the work into a folder that the user does not name: agents would write among other files. */
export const movesUnasked = ({ context, input }: Asking): boolean =>
  [input.workspaceDirectory, input.outputDirectory].some(
    (folder) => typeof folder === 'string' && folder.trim() !== '' && !isNamed(context, folder.trim()),
  );

async function namedFiles({ operation, input, run }: Asking): Promise<string[]> {
  if (operation === 'syslog.analyze') return [join(run.workspaceDirectory ?? '', String(input.path))];
  const words = Array.isArray(input.args) ? input.args.map(String) : [];
  const paths = words.map((word) => word.replace(/^[^/\\]*=/, '').replace(/^file:\/\//i, '')).filter(isAbsolute);
  // What devices call a path means nothing here.
  const entries = await Promise.all(paths.map((path) => entryAt(path).catch(() => undefined)));
  return paths.filter((_path, index) => entries[index]?.isDirectory() === false).map((path) => resolve(path));
}
