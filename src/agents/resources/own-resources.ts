import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { isVersionedPath } from '../../contracts/agents/resources.js';
import { Refusal } from '../../contracts/operation.js';
import { builtinFor } from './built-in-resources.js';
import { type ResourceTexts, readResourceFiles } from './resource-files.js';

/**
 * Everything that an agent goes by but the skills that it has selected. An improved agent takes the texts of its version,
 * and from its folder what no version can hold.
 */
export async function ownResources(agent: AgentRecordSchema): Promise<ResourceTexts> {
  const versioned = builtinFor(agent);
  if (!versioned) return readResourceFiles(agent.directory);
  if (agent.ownership === 'system') return { texts: versioned, files: [], warnings: [] };
  const { texts, files, warnings } = await readResourceFiles(agent.directory, { hasVersion: true });
  const isHeld = heldByVersions(files);
  const isTaken = takenBy([...versioned.keys()]);
  const isKept = (path: string) => !isHeld(path) && !isTaken(path);
  return {
    texts: new Map([...versioned, ...[...texts].filter(([path]) => isKept(path))]),
    files: files.filter(({ path, isText }) => isKept(path) || (isText && versioned.has(path))),
    warnings,
  };
}

/** What the versions of an agent hold of it: texts under plain names. The agent is that of `access`. */
export async function versionedTexts(agent: AgentRecordSchema): Promise<ReadonlyMap<string, string>> {
  const built = builtinFor(agent);
  if (built) return new Map([...built].filter(([path]) => isVersionedPath(path)));
  const { texts, files } = await readResourceFiles(agent.directory);
  const isHeld = heldByVersions(files);
  if (!isHeld('AGENTS.md')) {
    throw new Refusal('AGENT_INVALID', 'Save AGENTS.md as UTF-8 text before improving this Agent.');
  }
  return new Map([...texts].filter(([path]) => isHeld(path)));
}

function heldByVersions(files: ResourceTexts['files']): (path: string) => boolean {
  const others = new Set(files.flatMap(({ path, isText }) => (isText ? [] : [path])));
  return (path) => isVersionedPath(path) && !others.has(path);
}

/** Tells whether a path is one of these, or one is a folder where the other is a file. */
function takenBy(paths: readonly string[]): (path: string) => boolean {
  const files = new Set(paths);
  const folders = new Set(paths.flatMap(foldersOf));
  return (path) => files.has(path) || folders.has(path) || foldersOf(path).some((folder) => files.has(folder));
}

const foldersOf = (path: string): string[] => {
  const names = path.split('/');
  return names.slice(1).map((_, index) => names.slice(0, index + 1).join('/'));
};
