import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { SettingsSchema } from '../contracts/settings/settings.js';
import { canonicalPath, isInside } from '../kernel/canonical-path.js';
import { formerWorkspace, movedPath } from '../kernel/moved.js';
import { registryPath } from '../kernel/workspace-mark.js';

/**
 * The settings for where the data directory is now. It can have been moved, copied or restored: folders that lay in it
 * still do, and not where they were, which may be the original of this copy.
 */
export async function settingsInPlace(settings: SettingsSchema, directory: string): Promise<SettingsSchema> {
  const { workspaceDirectory, outputDirectory } = settings;
  if (!workspaceDirectory && !outputDirectory) return settings;
  const former = await formerPlace(directory);
  if (former === undefined || (await canonicalPath(former)) === (await canonicalPath(directory))) return settings;
  const moved = (folder: string) => movedPath(folder, former, directory);
  const isIn = (folder: string | null | undefined): folder is string => !!folder && isInside(former, folder);
  if (!isIn(workspaceDirectory) && !isIn(outputDirectory)) return settings;
  return {
    ...settings,
    ...(isIn(workspaceDirectory) && { workspaceDirectory: moved(workspaceDirectory) }),
    ...(isIn(outputDirectory) && { outputDirectory: moved(outputDirectory) }),
  };
}

/** Where the data directory's own agents were when they were saved last; every data directory has some. */
async function formerPlace(directory: string): Promise<string | undefined> {
  try {
    const { agents } = JSON.parse(await readFile(registryPath(directory), 'utf8'));
    return formerWorkspace(agents.map((agent: { directory: string }) => agent.directory));
  } catch {
    return undefined; // whoever opens the agents tells what is wrong with them
  }
}

/**
 * A workspace that was moved is chosen at its new place, and its output folder lies there, too. One that is away keeps
 * nobody from another workspace.
 */
export function outputAfterMove(output: string | null | undefined, from: string, to: string) {
  if (!output) return output;
  const moved = movedPath(output, from, to);
  if (existsSync(moved)) return moved;
  return existsSync(output) ? output : null;
}
