import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { Refusal } from '../contracts/operation.js';

/** The agents of a workspace. It is never without any, so this file stands in it from the first moment on. */
export const registryPath = (workspace: string): string => join(workspace, '.ruravo', 'agents.json');

/** False for a folder whose disk is away, or that was moved, even where an empty one stands in its place. */
export const isWorkspace = (folder: string): boolean => existsSync(registryPath(folder));

/**
 * Changes when another folder stands there, such as the empty one in the place of a disk. Quicker than to wait for the
 * disk: every request asks.
 */
export function folderIdentity(folder: string): string | undefined {
  const entry = statSync(folder, { bigint: true, throwIfNoEntry: false });
  return entry && `${entry.dev}:${entry.ino}`;
}

export const workspaceAway = (folder: string): Refusal =>
  unusable(
    `The workspace folder ${folder} is away, or nobody has worked in it yet. Connect its disk or put the folder back, then try again`,
    'choose this folder or another one in Configuration to begin there',
  );

export const workspaceInUse = (folder: string): Refusal =>
  unusable(`Another running application works in the workspace folder ${folder}. Close it, then try again`);

/** The whole path is told, however long it is. */
const unusable = (reason: string, way = 'choose another workspace folder in Configuration'): Refusal =>
  new Refusal('AGENT_STORAGE_FAILED', reason, [], {
    message: `${reason}, or ${way}. Nothing was changed.`,
    retryable: true,
    nextActions: [{ type: 'operation', value: 'settings.get' }],
  });
