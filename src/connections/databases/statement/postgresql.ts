import { once } from 'node:events';
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import pg from 'pg';
import Cursor from 'pg-cursor';
import type { CollectedRows } from './collected-rows.js';
import { connectionFault, type Fault } from './failure.js';
import { StatementError, type StatementFailure, type StatementFor } from './statement.js';

const CLOSING_MS = 1_000;
/** Rows that one question brings, which takes the way to the server and back. */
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
  await Promise.race([client.query(`BEGIN TRANSACTION READ ONLY; ${settingsFor(timeoutMs)}`), gaveUp]);
  const ended = new AbortController();
  let cancelling: Promise<void> | undefined;
  cancelled.addEventListener('abort', () => {
    cancelling = cancelStatement(statement, client, ended.signal);
  });

  // Every value stays as the server has written it: no conversion can lose digits.
  const types = { getTypeParser: () => found.unlessFull };
  const cursor = client.query(new Cursor<unknown[]>(sql, [...parameters], { rowMode: 'array', types }));
  try {
    for (let count = 1, isWanted = true; isWanted; count = Math.min(2 * count, MAX_AT_ONCE)) {
      const { rows, fields } = await next(cursor, count);
      found.columns = fields.map(({ name, dataTypeID }) => ({ name, type: String(dataTypeID) }));
      isWanted = rows.every((row) => found.add(row)) && rows.length === count;
    }
  } finally {
    ended.abort();
    const closed = cursor
      .close()
      .then(() => client.query('ROLLBACK'))
      .then(() => client.end());
    // A server that does not answer any more rolls back when the connection ends with this process.
    await Promise.race([Promise.allSettled([closed, cancelling]), wait(CLOSING_MS)]);
  }
}

/** Settings for this one transaction. As options of the connection, poolers in front of servers refuse them. */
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

const CANCEL_REQUEST = 80_877_102;
/** A request to cancel comes to nothing when it overtakes the statement. */
const CANCEL_AGAIN_MS = 200;

/**
 * The connection itself is busy, so another one has to ask. This request needs no sign-in, and poolers know which of their
 * connections it is for. Some of them fall over when nobody waits until they have passed it on.
 */
async function cancelStatement(
  { config }: StatementFor<'postgresql'>,
  busy: pg.Client,
  ended: AbortSignal,
): Promise<void> {
  const { processID, secretKey } = busy as pg.Client & Record<'processID' | 'secretKey', number>;
  const request = Buffer.alloc(16);
  for (const [index, value] of [request.length, CANCEL_REQUEST, processID, secretKey].entries()) {
    request.writeInt32BE(value, 4 * index);
  }
  while (!ended.aborted) {
    const control = connect(config.port, config.host).resume();
    control.write(request);
    await once(control, 'close').catch(() => {}); // the statement's own time limit remains
    await wait(CANCEL_AGAIN_MS, undefined, { signal: ended }).catch(() => {});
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
