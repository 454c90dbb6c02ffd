import { groupsOf, isOperationId, type OperationId, operationIds } from './catalogue.js';
import type { Family, Operation } from './operation.js';

/** What this application can do. Both lists follow the order of the catalogue. */
export interface Registry {
  readonly operations: ReadonlyMap<OperationId, Operation>;
  /** The groups that have at least one operation. */
  readonly groups: readonly string[];
}

export function createRegistry(families: readonly Family[]): Registry {
  const found = new Map<OperationId, Operation>();
  for (const family of families) {
    for (const [id, operation] of Object.entries(family)) {
      if (!isOperationId(id)) throw new Error(`The catalogue has no operation "${id}".`);
      if (found.has(id)) throw new Error(`Two families describe "${id}".`);
      found.set(id, operation);
    }
  }
  const operations = new Map([...found].sort(([a], [b]) => operationIds.indexOf(a) - operationIds.indexOf(b)));
  return { operations, groups: groupsOf(operations.keys()) };
}
