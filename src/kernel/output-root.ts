import { lstat } from 'node:fs/promises';
import { isAbsolute, join, resolve } from 'node:path';
import { Refusal } from '../contracts/operation.js';
import { canonicalPath, isInside } from './canonical-path.js';
import { failedWith, isMissing } from './errors.js';
import { makeFolder } from './make-folder.js';

export interface OutputLocation {
  dataDirectory: string;
  workspace: string;
  /** The folder that the user chose; "output" in the workspace without it. */
  configured?: string | null;
}

/**
 * The folder of a workspace's outputs, with links resolved. It lies inside the workspace and away from what the
 * application itself keeps there. Nothing is created unless `create` is set.
 */
export async function outputRoot(
  { dataDirectory, workspace, configured }: OutputLocation,
  create = false,
): Promise<string> {
  if (!isAbsolute(workspace) || (configured && !isAbsolute(configured))) {
    throw new Refusal('OUTPUT_PATH_INVALID', 'Use absolute workspace and output folder paths.');
  }
  const written = { base: resolve(workspace), root: resolve(configured || join(workspace, 'output')) };
  const base = await canonicalPath(written.base).catch(refuseFileOnTheWay);
  const root = await canonicalPath(written.root).catch(refuseFileOnTheWay);
  const data = await canonicalPath(dataDirectory);

  const isWithinAsWritten = isInside(written.base, written.root) || isInside(base, written.root);
  if (!isWithinAsWritten || written.root === written.base || !isInside(base, root) || root === base) {
    const detail = 'The output folder must be inside the workspace folder, and cannot be the workspace itself.';
    throw new Refusal('OUTPUT_PATH_INVALID', detail);
  }
  const kept = [join(data, 'agents'), join(data, 'pi'), join(base, 'agents')];
  if (isInside(root, data) || kept.some((folder) => isInside(folder, root))) throw pathRefusal();
  for (const folder of [base, root]) if (!(await isFolderOrMissing(folder))) throw pathRefusal();

  if (create) await makeFolder(root);
  return root;
}

const pathRefusal = () =>
  new Refusal(
    'OUTPUT_PATH_INVALID',
    'Use a relative path under output/, without traversal, symlinks or reserved folders.',
  );

function refuseFileOnTheWay(error: unknown): never {
  throw failedWith(error, 'ENOTDIR') ? pathRefusal() : error;
}

async function isFolderOrMissing(path: string): Promise<boolean> {
  try {
    return (await lstat(path)).isDirectory();
  } catch (error) {
    if (isMissing(error)) return true;
    throw error;
  }
}
