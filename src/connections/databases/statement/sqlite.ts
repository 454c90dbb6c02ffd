import { constants, DatabaseSync } from '@photostructure/sqlite';
import type { CollectedRows } from './collected-rows.js';
import { type Fault, nameIn } from './failure.js';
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
    database.setAuthorizer((action, name, called) => {
      if (called === 'fts3_tokenizer') return SQLITE_DENY; // with values of its own, it shows and sets addresses in memory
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

const failures: readonly (readonly [RegExp, StatementFailure])[] = [
  [/^no such column: "?([^"]+?)(?:"| - |$)/, 'unknown-column'],
  [/^no such table: (.+)/, 'unknown-table'],
  [/^no such function: (.+)/, 'unknown-function'],
  [/^ambiguous column name: (.+)/, 'ambiguous-column'],
  [/^near "(.+)": syntax error/, 'syntax-error'],
];

export function failureOf(error: { code?: unknown; message?: string }, sql: string): Fault {
  if (error.code !== 'ERR_SQLITE_ERROR') return { code: 'query-failed' };
  for (const [text, code] of failures) {
    const found = text.exec(error.message ?? '');
    if (found) return { code, name: nameIn(sql, found[1]) };
  }
  return { code: 'query-rejected' };
}
