import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import {
  createBashToolDefinition,
  createEditToolDefinition,
  createFindToolDefinition,
  createGrepToolDefinition,
  createLsToolDefinition,
  createPowerShellToolDefinition,
  createWriteToolDefinition,
  type FileOperations,
  fileOperations,
  powerShell,
  processOperations,
  type Tool,
} from '@ulmira/pi-runtime';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { shellEnvironment } from '../bash/shell-environment.js';
import { createReadTool } from '../tools/read-tool.js';
import type { ResourceSnapshot } from '../tools/resource-snapshot.js';
import { SeenFiles } from './seen-files.js';

/** Outlives an execution. A conversation that lasts longer than its process reads again before it writes over anything. */
const seen = new SeenFiles();

/** The runtime's own tools, with all that the user may do. Of the agent's resources they show what it began with. */
export function codingTools(project: string, env: NodeJS.ProcessEnv, snapshot: ResourceSnapshot): Tool[] {
  const reading: Pick<FileOperations, 'access' | 'readFile'> = {
    access: async (path) => {
      if (snapshot.textOf(path) === undefined) await fileOperations.access(path);
    },
    readFile: async (path, signal) => {
      const text = snapshot.textOf(path);
      if (text !== undefined) return Buffer.from(text);
      await seen.see(path);
      return fileOperations.readFile(path, signal);
    },
  };
  const changing: FileOperations = {
    ...fileOperations,
    writeFile: async (path, text) => {
      const isStale = await seen.isStale(path);
      await fileOperations.writeFile(path, text);
      if (!isStale) await seen.see(path);
      await snapshot.renew(path);
    },
  };
  const writing: FileOperations = {
    ...changing,
    writeFile: async (path, text) => {
      if (await seen.isStale(path)) {
        throw new Error(`${path} is not as you have last read it. Read it first, and keep what others have written.`);
      }
      await changing.writeFile(path, text);
    },
  };
  return [
    createReadTool(project, reading),
    createWriteToolDefinition(project, { operations: writing }),
    createEditToolDefinition(project, { operations: changing }),
    createGrepToolDefinition(project),
    createFindToolDefinition(project),
    createLsToolDefinition(project),
    createBashToolDefinition(project, { operations: processOperations(env) }),
    ...(process.platform === 'win32'
      ? [createPowerShellToolDefinition(project, { operations: processOperations(env, powerShell) })]
      : []),
  ];
}

/** What the commands of a coding agent see: as little as those of others, but with the programs of the user. */
export async function codingEnvironment(
  { cwd, skillEnv, coding }: AgentContext,
  system: NodeJS.Platform = process.platform,
): Promise<NodeJS.ProcessEnv> {
  const { PATH, SSL_CERT_FILE = '', ...shell } = await shellEnvironment(cwd, skillEnv);
  const { NODE_EXTRA_CA_CERTS, NODE_USE_SYSTEM_CA } = process.env; // where a company inspects secure connections
  if (coding) await keepAuthor(coding.projectDirectory, shell.HOME ?? cwd);
  const env = {
    ...shell,
    ...(NODE_EXTRA_CA_CERTS && { NODE_EXTRA_CA_CERTS }),
    ...(NODE_USE_SYSTEM_CA && { NODE_USE_SYSTEM_CA }),
  };
  if (system === 'win32') {
    // Without these, no program starts there or finds another one.
    const { SystemRoot, ComSpec, PATHEXT, APPDATA } = process.env;
    const folders = { APPDATA, TEMP: shell.TMPDIR, TMP: shell.TMPDIR };
    return { ...env, PATH: process.env.PATH, SystemRoot, ComSpec, PATHEXT, ...folders };
  }
  return {
    ...env,
    PATH: [process.env.PATH, PATH].filter(Boolean).join(delimiter),
    ...(existsSync(SSL_CERT_FILE) && { SSL_CERT_FILE }), // elsewhere it would keep programs from every secure address
  };
}

/**
 * Commits are made in the user's name. The commands have a home of their own, where Git looks for it when the repository
 * names nobody: the project may hold several, and modules of others.
 */
async function keepAuthor(project: string, home: string): Promise<void> {
  if (!hasGit()) return;
  const { PATH, SystemRoot } = process.env;
  const options = { cwd: project, env: { PATH, SystemRoot, HOME: homedir() }, timeout: 5000 };
  const git = async (...args: string[]) =>
    (await promisify(execFile)('git', ['config', ...args], options)).stdout.trim();
  const settings = join(home, '.config', 'git', 'config');
  await makeFolder(dirname(settings));
  for (const name of ['user.name', 'user.email']) {
    const value = await git('--global', '--includes', name).catch(() => ''); // not set, or there is no Git
    if (value) await git('--file', settings, name, value).catch(() => {}); // another execution is just writing it
  }
}

/** A Mac without its developer tools would offer to install them. */
const hasGit = (): boolean =>
  process.platform !== 'darwin' ||
  ['/Library/Developer/CommandLineTools', '/Applications/Xcode.app'].some((path) => existsSync(path));
