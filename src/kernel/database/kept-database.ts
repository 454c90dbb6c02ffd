import { lstatSync } from 'node:fs';
import { dirname } from 'node:path';
import { stampOf } from '../regular-file.js';
import { type Database, openDatabase, type SchemaStep } from './database.js';
import { COMPANIONS, mayWriteIn } from './database-files.js';

interface Kept {
  readonly database: Database;
  readonly identity: string;
}

/**
 * Keeps one database open for all calls of a thread. Before each, it looks whether the file is still the one that it
 * opened, and of its own version: folders are moved, restored and replaced while the application runs. A copy of a file that
 * may only be read serves until that file changes, or may be written to.
 */
export function keepDatabase(
  steps: readonly SchemaStep[],
  renew?: (database: Database) => void,
): (path: string) => Promise<Database> {
  const newest = steps.at(-1)?.version ?? 0;
  const isCurrent = ({ database, identity }: Kept, path: string) =>
    database.path === path &&
    identity === (database.isReadOnly ? stateOf(path) : identityOf(path)) &&
    database.version === newest;
  let kept: Kept | undefined;
  return async (path) => {
    if (kept && isCurrent(kept, path)) return kept.database;
    kept?.database.close();
    kept = undefined;
    const state = stateOf(path); // before it is copied
    const database = await openDatabase(path, steps, renew);
    kept = { database, identity: database.isReadOnly ? state : identityOf(path) };
    return database;
  };
}

const entriesAt = (path: string) =>
  [dirname(path), path, ...COMPANIONS.map((companion) => path + companion)].map((entry) =>
    lstatSync(entry, { bigint: true, throwIfNoEntry: false }),
  );

/** Tells the file and its folder from others. A link is another entry than what it leads to, also beside the file. */
const identityOf = (path: string): string =>
  entriesAt(path)
    .map((found, at) => (found && (at < 2 || found.isSymbolicLink()) ? `${found.dev}:${found.ino}` : ''))
    .join();

/** Changes with the file, whenever somebody writes, and when this process may write, too. */
const stateOf = (path: string): string =>
  [mayWriteIn(dirname(path)), ...entriesAt(path).map((found) => found && stampOf(found))].join();
