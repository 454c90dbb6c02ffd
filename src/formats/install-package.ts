import { readFile, realpath, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { makeFolder } from '../kernel/make-folder.js';
import { entryAt } from '../kernel/managed-path.js';
import { npmCommand, withoutScripts } from '../kernel/npm-command.js';
import { runProgram } from '../kernel/run-program.js';
import { findPluginResources } from './plugin-resources.js';

/** Hears how far an installation has come. */
export type Progress = (action: string, type: 'start' | 'complete') => void;

/** Installs a package below `folder`, unless it is a folder of the user, and gives the folder that has its resources. */
export type InstallPackage = (
  source: string,
  folder: string,
  progress: Progress,
  signal?: AbortSignal,
) => Promise<string>;

const TIMEOUT_MS = 30 * 60_000;
const MAX_OUTPUT_BYTES = 16 * 2 ** 20;

export const installPackage: InstallPackage = async (source, folder, progress, signal) => {
  await makeFolder(folder);
  progress('install', 'start');
  const path = await realpath(await packageFolder(source, folder, signal));
  const { extensions, skills } = await findPluginResources(path);
  if (extensions.length + skills.length === 0) throw new Error('Package has no Pi resources');
  progress('install', 'complete');
  return path;
};

async function packageFolder(source: string, folder: string, signal?: AbortSignal): Promise<string> {
  const [, way, name = ''] = /^(npm|git):(.*)$/s.exec(source) ?? [];
  if (way === 'npm') return fromRegistry(name.trim(), folder, signal);
  if (way === 'git') return fromRepository(name.trim(), join(folder, 'repository'), signal);
  return source;
}

async function fromRegistry(name: string, folder: string, signal?: AbortSignal): Promise<string> {
  await npm(['install', '--prefix', folder, '--', name], folder, signal);
  const manifest: unknown = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  const dependencies = (manifest as { dependencies?: Record<string, string> }).dependencies ?? {};
  const [installed] = Object.keys(dependencies);
  if (installed === undefined) throw new Error('Package path unavailable');
  return join(folder, 'node_modules', installed);
}

async function fromRepository(address: string, folder: string, signal?: AbortSignal): Promise<string> {
  await run('git', ['clone', '--depth', '1', '--', address, folder], dirname(folder), signal);
  await rm(join(folder, '.npmrc'), { recursive: true, force: true }); // it could name programs to run, and other registries
  if (await entryAt(join(folder, 'package.json'))) await npm(['install', '--omit=dev'], folder, signal);
  return folder;
}

/** Nothing that the package brings runs now. Registry and proxy are those of the user's own settings. */
async function npm(args: readonly string[], cwd: string, signal?: AbortSignal): Promise<void> {
  const safe = [...args.slice(0, 1), '--ignore-scripts', '--no-audit', '--no-fund', ...args.slice(1)];
  const [program, ...first] = await npmCommand();
  await withoutScripts((variables) => run(program, [...first, ...safe], cwd, signal, variables));
}

async function run(
  program: string,
  args: readonly string[],
  cwd: string,
  signal?: AbortSignal,
  variables?: NodeJS.ProcessEnv,
): Promise<void> {
  await runProgram(program, {
    args,
    cwd,
    signal,
    env: { ...environment(), ...variables },
    timeoutMs: TIMEOUT_MS,
    maxBytes: MAX_OUTPUT_BYTES,
  });
}

/**
 * Packages from repositories bring settings of their own, for which only these come first. Because of such settings, npm 12
 * refuses these packages unless it is told to take them.
 */
const settings = {
  npm_config_git: 'git',
  npm_config_allow_git: 'all',
  npm_config_allow_remote: 'all',
};
/** Variables with which the user's own settings may sign in to registries and repositories. */
const signIns = ['NPM_TOKEN', 'NODE_AUTH_TOKEN', 'GH_TOKEN', 'GITHUB_TOKEN', 'GITLAB_TOKEN'];

function environment(): NodeJS.ProcessEnv {
  const isSecret = (name: string) =>
    /(KEY|TOKEN|SECRET|PASSWORD)$|^IBAHUNBT_MXG_JNT$/i.test(name) && !signIns.includes(name);
  const passedOn = Object.entries(process.env).filter(([name]) => !isSecret(name));
  return { ...Object.fromEntries(passedOn), ...settings, GIT_TERMINAL_PROMPT: '0' }; // nobody would see the question
}
