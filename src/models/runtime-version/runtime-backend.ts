import { once } from 'node:events';
import { mkdtemp, readFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PI_PACKAGE } from '@ulmira/pi-runtime/version';
import { withinTime } from '../../kernel/deadline.js';
import { killGroup, startGroup } from '../../kernel/process-group.js';
import { programFile } from '../../kernel/program-file.js';
import { removeTree } from '../../kernel/remove-tree.js';
import { isolatedNpm } from './isolated-npm.js';
import { systemEnvironment } from './system-environment.js';

/** What has to be asked of the world outside the application. */
export interface RuntimeBackend {
  /** The version of the latest release. */
  latest(signal: AbortSignal): Promise<string>;
  /** Installs what the manifest in this folder declares. */
  install(root: string, signal: AbortSignal): Promise<void>;
  /** Fails unless the runtime that is installed in this folder has the version and works. */
  probe(root: string, version: string, signal: AbortSignal): Promise<void>;
}

/** With `folder`, the package of a release is taken from there instead of a registry. */
export const runtimeBackend = (folder: string | undefined): RuntimeBackend => ({
  latest: (signal) => (folder ? versionIn(folder) : latestRelease(signal)),
  async install(root, signal) {
    const source = folder ? ['--install-links', folder] : [];
    await isolatedNpm(root, ['install', ...source, `--prefix=${root}`], { timeoutMs: 300_000, signal });
    await removeTree(join(root, 'cache'));
  },
  probe,
});

async function versionIn(folder: string): Promise<string> {
  const { name, version } = JSON.parse(await readFile(join(folder, 'package.json'), 'utf8'));
  if (name !== PI_PACKAGE.name) throw new Error(`${folder} does not hold the package ${PI_PACKAGE.name}.`);
  return String(version);
}

async function latestRelease(signal: AbortSignal): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'ruravo-release-'));
  try {
    if (!PI_PACKAGE.published) throw new Error('The name may belong to a stranger by now.');
    return JSON.parse(
      await isolatedNpm(folder, ['view', PI_PACKAGE.name, 'version', '--json'], { timeoutMs: 15_000, signal }),
    );
  } catch (cause) {
    throw new Error('The npm registry could not be reached. Try again later.', { cause });
  } finally {
    await removeTree(folder);
  }
}

async function probe(root: string, version: string, signal: AbortSignal): Promise<void> {
  const program = fileURLToPath(programFile('pi-runtime-probe.js', import.meta.url));
  const child = startGroup(process.execPath, [program, root, version], { env: systemEnvironment(), messages: true });
  child.stdout.resume();
  child.stderr.resume();
  try {
    const [receipt] = await withinTime({ signal, timeoutMs: 30_000 }, (signal) =>
      Promise.race([once(child, 'message', { signal }), once(child, 'exit', { signal })]),
    );
    if (receipt?.ok === true) return;
  } catch {
    // it took too long, or could not be started
  } finally {
    killGroup(child);
  }
  throw new Error('Runtime installation or validation failed.');
}
