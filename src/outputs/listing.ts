import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { Refusal } from '../contracts/operation.js';
import { type OutputEntrySchema, REMOVED_OUTPUT_GROUP } from '../contracts/outputs/output-listing.js';
import type { OutputWriteResultSchema } from '../contracts/outputs/output-result.js';
import { compareTexts } from '../kernel/collation.js';
import { isMissing } from '../kernel/errors.js';
import { entryAt } from '../kernel/managed-path.js';
import { isStateName } from '../kernel/output-root.js';
import type { OutputFolder } from './output-folder.js';
import { partByPart } from './part-by-part.js';
import { treeBelow } from './tree.js';

/** Whose files are meant: those of an agent, those of nobody for null, and all without it. */
export type AgentFilter = string | null | undefined;

/** Every agent that has a hand in a file. */
const agentsOf = ({ contributors, attribution }: OutputWriteResultSchema): readonly string[] =>
  contributors ?? (attribution.agentId === null ? [] : [attribution.agentId]);

const isRemoved = (path: string): boolean => path.split('/')[0] === 'removed';

/** All files below a directory, the latest first. */
export async function allFiles(
  folder: OutputFolder,
  directory: string,
  agentId: AgentFilter,
): Promise<OutputEntrySchema[]> {
  const manifest = await folder.manifest.readIfPossible();
  const { files } = await treeBelow(folder, directory, agentId === undefined ? undefined : isRemoved);
  const entries = await partByPart(files, async (file): Promise<OutputEntrySchema[]> => {
    const known = await folder.verified(manifest, file);
    const agents = known ? agentsOf(known) : [];
    if (agentId === null ? agents.length > 0 : agentId !== undefined && !agents.includes(agentId)) return [];
    return [
      {
        path: file.path,
        kind: 'file',
        bytes: Number(file.entry.size),
        updatedAt: known?.writtenAt ?? new Date(Number(file.entry.mtimeMs)).toISOString(),
        attribution: known?.attribution ?? null,
        ...(known && { revision: known.revision }),
      },
    ];
  });
  return entries.flat().sort((left, right) => byTime(left, right) || compareTexts(left.path, right.path));
}

const byTime = ({ updatedAt: left = '' }: OutputEntrySchema, { updatedAt: right = '' }: OutputEntrySchema): number =>
  Number(left < right) - Number(left > right);

/** What stands in one directory, by name. */
export async function directoryEntries(
  folder: OutputFolder,
  directory: string,
  agentId: AgentFilter,
): Promise<OutputEntrySchema[]> {
  const absolute = directory === '' ? folder.root : (await folder.find(directory)).path;
  const names = await readdir(absolute).catch((error) => {
    if (!isMissing(error)) throw error;
    if (directory === '') return [];
    throw new Refusal('OUTPUT_NOT_FOUND', 'Output directory does not exist.');
  });
  const owners = agentId === undefined ? undefined : await ownersBelow(folder, directory);
  const isWanted = (path: string, isFolder: boolean): boolean => {
    if (!owners) return true;
    if (isRemoved(path)) return false;
    if (!isFolder) return (owners.get(path) ?? null) === agentId;
    return agentId === null || [...owners].some(([owned, id]) => id === agentId && owned.startsWith(`${path}/`));
  };
  const entries = await partByPart(names.sort(), async (name): Promise<OutputEntrySchema[]> => {
    if (name === 'deleted' || isStateName(name)) return [];
    const path = directory === '' ? name : `${directory}/${name}`;
    const entry = await entryAt(join(absolute, name));
    if ((!entry?.isFile() && !entry?.isDirectory()) || !isWanted(path, entry.isDirectory())) return [];
    return [
      entry.isFile() ? { path, kind: 'file', bytes: Number(entry.size) } : { path, kind: 'directory', bytes: null },
    ];
  });
  return entries.flat();
}

/** The agent that wrote each file last. */
async function ownersBelow(folder: OutputFolder, directory: string): Promise<Map<string, string>> {
  const known = await knownFiles(folder, (path) => directory === '' || path.startsWith(`${directory}/`));
  return new Map(known.flatMap(({ path, attribution: { agentId } }) => (agentId === null ? [] : [[path, agentId]])));
}

/** The groups of files: each agent in the order of its first file, then those of removed agents, then those of nobody. */
export async function agentGroups(
  folder: OutputFolder,
  existing: ReadonlySet<string> | undefined,
): Promise<(string | null)[]> {
  const known = await knownFiles(folder, (path) => !isRemoved(path));
  const agents = new Set(known.flatMap(agentsOf).filter((id) => existing?.has(id) ?? true));
  const removed = await treeBelow(folder, 'removed');
  return [...agents, ...(removed.files.length > 0 ? [REMOVED_OUTPUT_GROUP] : []), null];
}

/** What is known of live files that still are what was published, in the order in which they came. */
async function knownFiles(
  folder: OutputFolder,
  isWanted: (path: string) => boolean,
): Promise<OutputWriteResultSchema[]> {
  const manifest = await folder.manifest.readIfPossible();
  const files = new Map((await treeBelow(folder, '')).files.map((file) => [file.path, file]));
  const wanted = Array.from(manifest.files).flatMap(([path]) => (isWanted(path) && files.get(path)) || []);
  const known = await partByPart(wanted, (file) => folder.verified(manifest, file));
  return known.filter((entry) => entry !== undefined);
}
