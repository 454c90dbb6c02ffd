import { rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { failedWith, isMissing } from '../../kernel/errors.js';
import type { OutputFile, OutputFolder } from '../output-folder.js';
import { partByPart } from '../part-by-part.js';
import { treeBelow } from '../tree.js';
import { archiveFiles } from './archive.js';

export interface RemovedAgents {
  /** Whoever is not among them is gone. */
  readonly liveAgentIds: ReadonlySet<string>;
  /** Folders in which schedules of an agent have published, while it is being deleted. */
  readonly retiredFolders?: readonly string[];
}

/** Moves the files of agents that no longer exist away. What a living agent has had a hand in stays. */
export async function archiveRemovedAgents(
  folder: OutputFolder,
  { liveAgentIds, retiredFolders = [] }: RemovedAgents,
): Promise<{ path: string; archivePath: string }[]> {
  const manifest = await folder.manifest.read();
  const { files, folders } = await treeBelow(folder, '', (path) => path === 'removed');
  const retired = new Set(retiredFolders); // one for each run that there ever was
  const isRetired = (path: string) => pathsTo(path).some((folder) => retired.has(folder));
  const isLeft = (path: string) => {
    const [top, agentId] = path.split('/');
    return top === 'agents' && agentId !== undefined && !liveAgentIds.has(agentId);
  };

  const isGone = async (file: OutputFile): Promise<boolean> => {
    const known = manifest.files.get(file.path);
    const ids = [...(known?.contributors ?? []), known?.attribution.agentId].filter((id) => typeof id === 'string');
    if (ids.some((id) => liveAgentIds.has(id))) return false;
    const isInFolder = isRetired(file.path) || (isLeft(file.path) && file.path.split('/').length > 2);
    return isInFolder || (ids.length > 0 && (await folder.verified(manifest, file)) !== undefined);
  };
  const gone = await partByPart(files, isGone);
  const paths = files.filter((_, index) => gone[index]).map(({ path }) => path);
  const place = await archiveFiles(folder, paths, 'removed');

  for (const path of folders) if (isLeft(path) || isRetired(path)) await removeIfEmpty(join(folder.root, path));
  return paths.map((path) => ({ path, archivePath: `${place}/${path}` }));
}

/** The path itself and the folders around it. */
const pathsTo = (path: string): string[] => {
  const segments = path.split('/');
  return segments.map((_, index) => segments.slice(0, index + 1).join('/'));
};

async function removeIfEmpty(folder: string): Promise<void> {
  await rmdir(folder).catch((error) => {
    if (!isMissing(error) && !failedWith(error, 'ENOTEMPTY', 'EEXIST')) throw error;
  });
}
