import { isAbsolute, join, relative, resolve, sep } from 'node:path';
import { errorMetadata } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';
import { canonicalPath, isInside } from './canonical-path.js';
import { failedWith } from './errors.js';
import { makeFolder } from './make-folder.js';
import { entryAt } from './managed-path.js';
import { workspaceAway } from './workspace-mark.js';

export interface OutputLocation {
  dataDirectory: string;
  workspace: string;
  /** The folder that the user chose; "output" in the workspace without it. */
  configured?: string | null;
}

/** What the application keeps for itself in its data directory, which may be the workspace too. */
const applicationFolders = [
  'agent-transfers',
  'agents',
  'browser',
  'connection-credentials',
  'connector-secrets',
  'pi',
  'pi-plugins',
  'pi-runtimes',
  'pricing-cache',
  'skill-credentials',
  'skill-library',
];

/** Begins the names of all that the application keeps among the user's own files. */
export const isStateName = (name: string): boolean => name.toLowerCase().startsWith('.ruravo');

/**
 * The folder of a workspace's outputs, with links resolved. It lies inside the workspace and away from what the
 * application itself keeps there. Nothing is created unless `create` is set, and nothing below a workspace that is away.
 */
export async function outputRoot(
  { dataDirectory, workspace, configured }: OutputLocation,
  create = false,
): Promise<string> {
  if (!isAbsolute(workspace) || (configured && !isAbsolute(configured))) {
    throw new Refusal('OUTPUT_PATH_INVALID', 'Use absolute workspace and output folder paths.');
  }
  const written = { base: resolve(workspace), root: resolve(configured || join(workspace, 'output')) };
  const [base, root, data] = await Promise.all([
    canonicalPath(written.base).catch(refuseFileOnTheWay),
    canonicalPath(written.root).catch(refuseFileOnTheWay),
    canonicalPath(dataDirectory),
  ]);

  const isWithinAsWritten = isInside(written.base, written.root) || isInside(base, written.root);
  if (!isWithinAsWritten || written.root === written.base || !isInside(base, root) || root === base) {
    const detail = 'The output folder must be inside the workspace folder, and cannot be the workspace itself.';
    throw new Refusal('OUTPUT_PATH_INVALID', detail);
  }
  const kept = [...applicationFolders.map((name) => join(data, name)), join(base, 'agents')];
  const isKept = kept.some((folder) => isInside(folder, root)) || relative(base, root).split(sep).some(isStateName);
  if (isKept || isInside(root, data)) throw pathRefusal();
  if (!(await Promise.all([base, root].map(isFolderOrMissing))).every(Boolean)) throw pathRefusal();

  if (create && !(await entryAt(root))) {
    if (!(await entryAt(join(base, '.ruravo')))) throw workspaceAway(workspace);
    await makeFolder(root, base);
  }
  return root;
}

/** `reason` says what is wrong with the path. */
export function pathRefusal(reason?: string): Refusal {
  const detail = 'Use a relative path under output/, without traversal, symlinks or reserved folders.';
  if (reason === undefined) return new Refusal('OUTPUT_PATH_INVALID', detail);
  const look = { type: 'operation', value: errorMetadata.OUTPUT_PATH_INVALID.action } as const;
  return new Refusal('OUTPUT_PATH_INVALID', detail, [], { nextActions: [look, { type: 'human', value: reason }] });
}

function refuseFileOnTheWay(error: unknown): never {
  throw failedWith(error, 'ENOTDIR') ? pathRefusal() : error;
}

const isFolderOrMissing = async (path: string): Promise<boolean> => (await entryAt(path))?.isDirectory() ?? true;
