import { lstatSync } from 'node:fs';
import { dirname } from 'node:path';
import { COMPANIONS, type Database, openDatabase, type SchemaStep } from './database.js';

/**
 * Keeps one database open for all calls of a thread. Before each, it looks whether the file is still the one that it
 * opened, and of its own version: folders are moved, restored and replaced while the application runs.
 */
export function keepDatabase(steps: readonly SchemaStep[]): (path: string) => Promise<Database> {
  const newest = steps.at(-1)?.version ?? 0;
  let kept: { readonly database: Database; readonly identity: string } | undefined;
  return async (path) => {
    if (kept?.database.path === path && kept.identity === identityOf(path) && kept.database.version === newest) {
      return kept.database;
    }
    kept?.database.close();
    kept = undefined;
    const database = await openDatabase(path, steps);
    kept = { database, identity: identityOf(path) };
    return database;
  };
}

/** Of the file and its folder. A link is another entry than what it leads to, also where the engine writes beside the file. */
const identityOf = (path: string): string =>
  [dirname(path), path, ...COMPANIONS.map((companion) => path + companion)]
    .map((entry) => lstatSync(entry, { bigint: true, throwIfNoEntry: false }))
    .map((found, at) => (found && (at < 2 || found.isSymbolicLink()) ? `${found.dev}:${found.ino}` : ''))
    .join();
