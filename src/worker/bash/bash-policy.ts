import { lstat, realpath } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { secretPlaces } from '../../formats/secret-places.js';
import { canonicalPath, isInside } from '../../kernel/canonical-path.js';
import { failedWith } from '../../kernel/errors.js';
import { sandboxProfile } from './sandbox-profile.js';
import { shellEnvironment } from './shell-environment.js';

export interface BashPolicy {
  readonly profile: string;
  readonly cwd: string;
  readonly env: Readonly<Record<string, string>>;
}

/** What the next command may do. Inputs and folders can have changed since the last one. */
export async function bashPolicy(
  context: AgentContext,
  dataDirectory: string,
  /** Whether the run knows of no account data so far, which a command could carry away. */
  mayOpenAny: () => Promise<boolean>,
): Promise<BashPolicy> {
  const root = await realpath(context.cwd);
  const agentsFolder = dirname(root);
  const env = await shellEnvironment(root, context.skillEnv);
  await refuseLinks(join(root, 'work', '.tmp'));

  const outputRoots = context.sharedOutputDirectory ? [resolve(context.sharedOutputDirectory)] : [];
  const inputs: string[] = [];
  for (const path of context.inputs) {
    const input = await placeOfInput(root, path);
    if (isInside(agentsFolder, input) && !isInside(root, input)) {
      throw new Error('Other Agent directories cannot be selected as Bash inputs.');
    }
    inputs.push(input);
    outputRoots.push(...(await outputRootAbove(input)));
  }
  const data = await canonicalPath(dataDirectory);
  const secrets = secretPlaces
    .map((name) => join(data, name))
    .filter((secret) => inputs.some((input) => isInside(input, secret) || isInside(secret, input)));
  const found = await Promise.all((context.skillCredentialFiles ?? []).map((path) => realpath(path).catch(() => '')));

  const profile = sandboxProfile({
    root,
    agentsFolder,
    writable: context.ownership === 'system' ? join(root, 'work') : root,
    fixed: context.resourceDirectory,
    inputs,
    closed: [...new Set([...outputRoots, ...secrets])],
    credentialFiles: found.filter(Boolean),
    isOpen: !context.connectionConsent && !context.connectionSources?.length && (await mayOpenAny()),
  });
  return { profile, cwd: root, env };
}

/** The user may have chosen a link. Among its own files, the agent could have made one. */
async function placeOfInput(root: string, path: string): Promise<string> {
  const place = resolve(root, path);
  if (!isInside(root, place)) return realpath(place);
  await refuseLinks(place);
  return place;
}

/** A link could lead out of what was allowed, also when it stands further up. */
async function refuseLinks(path: string): Promise<void> {
  if ((await lstat(path)).isSymbolicLink()) throw new Error('Bash paths must not contain symbolic links.');
  if (dirname(path) !== path) await refuseLinks(dirname(path));
}

/** The folder of outputs that a path lies in, if any. */
async function outputRootAbove(path: string): Promise<string[]> {
  const manifest = await lstat(join(path, '.ruravo', 'manifest.json')).catch((error) => {
    if (failedWith(error, 'ENOENT', 'ENOTDIR')) return undefined;
    throw error;
  });
  if (manifest?.isFile()) return [path];
  return dirname(path) === path ? [] : outputRootAbove(dirname(path));
}
