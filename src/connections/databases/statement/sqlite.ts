import { constants, DatabaseSync } from '@photostructure/sqlite';
import type { CollectedRows } from './collected-rows.js';
import { StatementError, type StatementFailure, type StatementFor } from './statement.js';

const { SQLITE_SELECT, SQLITE_READ, SQLITE_FUNCTION, SQLITE_RECURSIVE, SQLITE_PRAGMA, SQLITE_OK, SQLITE_DENY } =
  constants;
const readingActions = [SQLITE_SELECT, SQLITE_READ, SQLITE_FUNCTION, SQLITE_RECURSIVE];
const readingPragmas = ['table_info', 'table_xinfo', 'foreign_key_list'];

/** Holds this thread until the end: only from outside can it be stopped. */
export function run({ config, sql, parameters, timeoutMs }: StatementFor<'sqlite'>, found: CollectedRows): void {
  const database = new DatabaseSync(config.path, {
    readOnly: true,
    allowExtension: false,
    timeout: Math.min(timeoutMs, 2_000),
    readBigInts: true,
    returnArrays: true,
  });
  try {
    database.exec('PRAGMA query_only=ON; PRAGMA trusted_schema=OFF;');
    if (typeof database.setAuthorizer !== 'function') throw new StatementError('sqlite-runtime-unsupported');
    database.setAuthorizer((action, name) => {
      const isReading =
        action === SQLITE_PRAGMA ? readingPragmas.includes(name ?? '') : readingActions.includes(action);
      return isReading ? SQLITE_OK : SQLITE_DENY;
    });
    const statement = database.prepare(sql);
    found.columns = statement.columns().map(({ name, type }) => ({ name, type: type ?? 'dynamic' }));
    const values = parameters.map((value) => (typeof value === 'boolean' ? Number(value) : value));
    for (const row of statement.iterate(...values)) {
      if (!found.add(row)) break;
    }
  } finally {
    database.close();
  }
}

export const failureOf = (error: { code?: unknown }): StatementFailure =>
  error.code === 'ERR_SQLITE_ERROR' ? 'query-rejected' : 'query-failed';
