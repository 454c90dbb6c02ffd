import type { Database } from '../../../kernel/database/database.js';

/** The state of the workspace's own rules, as JSON text; undefined before the first change. */
export const catalogState = (database: Database): string | undefined =>
  database.get<{ document: string }>('SELECT document FROM catalog_state WHERE id = 1')?.document;

/** Replaces the text that the caller has read. Whoever changed it meanwhile keeps the change; false says so. */
export const putCatalogState = (database: Database, previous: string | undefined, next: string): boolean =>
  database.transaction(() => {
    if (catalogState(database) !== previous) return false;
    database.run('INSERT OR REPLACE INTO catalog_state VALUES (1, ?)', next);
    return true;
  });
