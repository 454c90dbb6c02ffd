import { formerWorkspace, movedPaths } from '../../kernel/moved.js';

interface StoredRecord {
  readonly directory?: unknown;
  readonly inputs?: unknown;
  readonly coding?: object | null;
}

/**
 * The registry of a workspace that can have been moved, copied or restored. When all its agents lay in one other folder,
 * that was this one; a single strange one is a fault.
 */
export function registryInPlace(root: string, stored: unknown): unknown {
  const { agents, creating = [] } = (stored ?? {}) as { agents?: StoredRecord[]; creating?: { agent: StoredRecord }[] };
  if (!Array.isArray(agents) || !Array.isArray(creating)) return stored;
  const folders = [...agents, ...creating.map((creation) => creation?.agent)].map((record) => record?.directory);
  const former = formerWorkspace(folders.map(String));
  if (former === undefined || former === root) return stored;
  const movedRecord = (record: StoredRecord): StoredRecord => {
    const { directory, inputs, coding } = record;
    return { ...record, ...movedPaths({ directory, inputs, ...(coding && { coding }) }, former, root) };
  };
  return {
    ...(stored as object),
    agents: agents.map(movedRecord),
    ...(creating.length > 0 && {
      creating: creating.map((creation) => ({ ...creation, agent: movedRecord(creation.agent) })),
    }),
  };
}
