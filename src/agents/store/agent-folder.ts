import { lstat, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { entryAt } from '../../kernel/managed-path.js';
import { removeTree } from '../../kernel/remove-tree.js';

/** Keeps the name that the agent had at first: a folder never moves. */
export const userAgentFolder = (root: string, name: string, id: string): string =>
  join(root, 'agents', `${slug(name)}-${id}`);

export const systemAgentFolder = (root: string, id: string): string => join(root, 'agents', `${id}-system`);

const slug = (name: string): string =>
  name
    .normalize('NFKD')
    .replace(/[^A-Za-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 45) || 'agent';

const linked = () => new Refusal('AGENT_INVALID', 'Managed Agent directories must not be symbolic links.');
const missing = (directory: string, remedy: string) =>
  new Refusal('AGENT_STORAGE_FAILED', `The directory ${directory} is missing. ${remedy}`);

/** Calls for a path that come while it is being looked at get the same answer: the window asks about a thousand agents. */
function joined<Answer>(look: (path: string) => Promise<Answer>): (path: string) => Promise<Answer> {
  const looking = new Map<string, Promise<Answer>>();
  return (path) => {
    const answer = looking.get(path) ?? look(path).finally(() => looking.delete(path));
    looking.set(path, answer);
    return answer;
  };
}

/** Whoever reads or writes an agent's files asks this first. */
export const requireAgentFolder = joined(async (directory) => {
  if (!(await agentFolderStands(directory))) throw missing(directory, 'Restore it, or delete the Agent.');
  const state = join(directory, '.ruravo');
  const entry = await entryAt(state);
  if (!entry)
    await makeFolder(state); // version control keeps no empty folders
  else if (!entry.isDirectory()) throw linked();
});

const folderOfAll = joined(entryAt);

/** `requireAgentFolder` for a system agent, whose whole folder may have held nothing but empty ones. */
export async function renewAgentFolder(directory: string): Promise<void> {
  const agents = dirname(directory);
  if (!(await entryAt(agents))) throw missing(agents, 'Restore it with the Agents of this workspace.');
  if (!(await agentFolderStands(directory))) await makeAgentFolder(directory);
  await requireAgentFolder(directory);
}

/** Whether anything is left of an agent's folder. Asks for less than a whole one: it may be half made or half removed. */
export async function agentFolderStands(directory: string): Promise<boolean> {
  for (const entry of await Promise.all([folderOfAll(dirname(directory)), entryAt(directory)])) {
    if (!entry) return false;
    if (!entry.isDirectory()) throw linked();
  }
  return true;
}

/** Fails with EEXIST when something stands there already. */
export async function makeAgentFolder(directory: string): Promise<void> {
  const agents = dirname(directory);
  await makeFolder(agents);
  if (!(await lstat(agents)).isDirectory()) {
    throw new Refusal('AGENT_INVALID', 'Agent root cannot be a symbolic link.');
  }
  await mkdir(directory, { mode: 0o700 });
}

export async function removeAgentFolder(directory: string): Promise<void> {
  if (await agentFolderStands(directory)) await removeTree(directory);
}
