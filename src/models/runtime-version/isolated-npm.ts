import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { npmCommand, withoutScripts } from '../../kernel/npm-command.js';
import { runProgram } from '../../kernel/run-program.js';
import { systemEnvironment } from './system-environment.js';

const MAX_OUTPUT_BYTES = 2 ** 20;

export interface NpmOptions {
  readonly timeoutMs: number;
  readonly signal: AbortSignal;
}

/**
 * Runs npm in `folder` and gives its output. It knows nothing of the user's own settings, so it asks the official registry;
 * it runs no scripts of packages, and all that it keeps lies in that folder.
 */
export async function isolatedNpm(folder: string, args: readonly string[], options: NpmOptions): Promise<string> {
  const inFolder = (name: string) => join(folder, name);
  const home = inFolder('home');
  await mkdir(home, { mode: 0o700 });
  for (const name of ['user.npmrc', 'global.npmrc']) await writeFile(inFolder(name), '');
  const settings = [
    `--userconfig=${inFolder('user.npmrc')}`,
    `--globalconfig=${inFolder('global.npmrc')}`,
    `--cache=${inFolder('cache')}`,
    '--ignore-scripts',
    '--no-audit',
    '--no-fund',
    '--no-update-notifier',
    '--loglevel=error',
  ];
  const [program, ...first] = await npmCommand();
  const call = { args: [...first, ...args, ...settings], cwd: folder, maxBytes: MAX_OUTPUT_BYTES, ...options };
  const { stdout } = await withoutScripts((variables) => {
    const env = { ...systemEnvironment(), ...variables, HOME: home, USERPROFILE: home };
    return runProgram(program, { ...call, env });
  });
  return stdout.toString('utf8');
}
