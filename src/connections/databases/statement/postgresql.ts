import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import pg from 'pg';
import Cursor from 'pg-cursor';
import type { CollectedRows } from './collected-rows.js';
import { connectionFault, type Fault } from './failure.js';
import { StatementError, type StatementFailure, type StatementFor } from './statement.js';

/** Every value stays as the server has written it: no conversion can lose digits. */
const types = { getTypeParser: () => (text: string) => text };
const CLOSING_MS = 1_000;
/** Each question takes the way to the server and back, and whatever comes of it has to find room. */
const MAX_AT_ONCE = 50;

export async function run(
  statement: StatementFor<'postgresql'>,
  found: CollectedRows,
  cancelled: AbortSignal,
): Promise<void> {
  const { sql, parameters, timeoutMs } = statement;
  const client = clientFor(statement, { connectionTimeoutMillis: 5_000 });
  const gaveUp = once(cancelled, 'abort').then(() => Promise.reject(new StatementError('cancelled')));
  gaveUp.catch(() => {}); // it counts only as long as nobody is there who could be told to cancel
  await Promise.race([client.connect(), gaveUp]);
  const backend = await Promise.race([begin(client, timeoutMs), gaveUp]);
  cancelled.addEventListener('abort', () => void cancelBackend(statement, backend));

  const cursor = client.query(new Cursor<unknown[]>(sql, [...parameters], { rowMode: 'array', types }));
  try {
    for (let count = 1, isWanted = true; isWanted; count = Math.min(2 * count, MAX_AT_ONCE)) {
      const { rows, fields } = await next(cursor, count);
      found.columns = fields.map(({ name, dataTypeID }) => ({ name, type: String(dataTypeID) }));
      isWanted = rows.every((row) => found.add(row)) && rows.length === count;
    }
  } finally {
    const closed = cursor
      .close()
      .then(() => client.query('ROLLBACK'))
      .then(() => client.end());
    // A server that does not answer any more rolls back when the connection ends with this process.
    await Promise.race([closed.catch(() => {}), wait(CLOSING_MS)]);
  }
}

/** Gives the number of the process that works on it. The one that a pooler names while connecting is its own. */
async function begin(client: pg.Client, timeoutMs: number): Promise<unknown> {
  const statements = ['BEGIN TRANSACTION READ ONLY', settingsFor(timeoutMs), 'SELECT pg_backend_pid()'];
  const answers: unknown = await client.query({ text: statements.join('; '), rowMode: 'array' });
  return (answers as pg.QueryArrayResult[]).at(-1)?.rows[0]?.[0];
}

/** For this one transaction. As options of the connection, poolers in front of servers refuse them. */
const settingsFor = (timeoutMs: number): string =>
  Object.entries({
    statement_timeout: timeoutMs,
    lock_timeout: Math.min(timeoutMs, 2_000),
    idle_in_transaction_session_timeout: 5_000,
    datestyle: 'ISO', // whatever is usual there: "03/02/2027" says nothing about the day
  })
    .map(([name, value]) => `SET LOCAL ${name} TO ${value}`)
    .join('; ');

const next = (cursor: Cursor<unknown[]>, count: number) =>
  new Promise<{ rows: unknown[][]; fields: pg.FieldDef[] }>((resolve, reject) => {
    cursor.read(count, (error, rows, result) => (error ? reject(error) : resolve({ rows, fields: result.fields })));
  });

function clientFor({ config, password }: StatementFor<'postgresql'>, limits: pg.ClientConfig): pg.Client {
  const { host, port, database, username: user, tls, ca } = config;
  const client = new pg.Client({
    host,
    port,
    database,
    user,
    password: () => password ?? '', // as a mere text, an empty one is replaced by what the user's environment holds
    ssl: tls === 'verify-full' && { rejectUnauthorized: true, ...(ca && { ca }) },
    application_name: 'ziveveze-doz',
    ...limits,
  });
  client.on('error', () => {}); // the pending call fails
  return client;
}

/** The connection itself is busy, so another one has to ask. */
async function cancelBackend(statement: StatementFor<'postgresql'>, backend: unknown): Promise<void> {
  const control = clientFor(statement, { connectionTimeoutMillis: 2_000, query_timeout: 2_000 });
  try {
    await control.connect();
    await control.query('SELECT pg_cancel_backend($1)', [backend]);
  } catch {
    // the statement's own time limit remains
  } finally {
    await control.end().catch(() => {});
  }
}

const failures = new Map<unknown, StatementFailure>([
  ['57014', 'timeout'],
  ['55P03', 'lock-timeout'],
  ['25006', 'query-rejected'],
  ['42501', 'query-rejected'],
  ['3D000', 'database-unknown'],
  ['42703', 'unknown-column'],
  ['42P01', 'unknown-table'],
  ['42883', 'unknown-function'],
  ['42702', 'ambiguous-column'],
  ['42803', 'column-needs-group-by'],
  ['42601', 'syntax-error'],
  ['42804', 'types-differ'],
  ['22P02', 'value-not-convertible'],
  ['22007', 'value-not-convertible'],
  ['22012', 'division-by-zero'],
]);

interface PostgresError {
  readonly code?: unknown;
  readonly message?: string;
  readonly position?: unknown;
}

/** The server gives the place in the statement, which is the caller's own text. */
export function failureOf(error: PostgresError, sql: string): Fault {
  // Both are told by the client, without a code: there is no password, or no encryption.
  if (error.message?.startsWith('SASL')) return { code: 'sign-in-refused' };
  if (error.message?.includes('does not support SSL')) return { code: 'encryption-failed' };
  const code = failures.get(error.code);
  if (!code) return connectionFault(error);
  const rest = error.position === undefined ? '' : [...sql].slice(Number(error.position) - 1).join('');
  return { code, name: /^(?:"[^"]*"|[\w$.]|[^\0-\x7f])+|^\S/.exec(rest)?.[0].slice(0, 100) };
}
