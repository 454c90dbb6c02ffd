import { Connection, Request, TYPES } from 'tedious';
import type { CollectedRows } from './collected-rows.js';
import { connectionFault, type Fault, nameIn } from './failure.js';
import { type Cell, StatementError, type StatementFailure, type StatementFor } from './statement.js';

/** Types whose values the client would round. */
const exactNumeric = /^(?:decimal|numeric|money|smallmoney)/i;

export async function run(
  statement: StatementFor<'mssql'>,
  found: CollectedRows,
  cancelled: AbortSignal,
): Promise<void> {
  const connection = connectionFor(statement);
  const close = () => connection.close();
  cancelled.addEventListener('abort', close, { once: true });
  try {
    await connected(connection);
    cancelled.removeEventListener('abort', close);
    if (cancelled.aborted) throw new StatementError('cancelled');
    await execute(connection, statement, found, cancelled);
  } finally {
    close();
  }
}

/** The client itself sends the password in the clear where the server says that it cannot encrypt. */
class GuardedConnection extends Connection {
  override async performTlsNegotiation(...call: Parameters<Connection['performTlsNegotiation']>): Promise<void> {
    const [{ encryptionString }] = call;
    if (this.config.options.encrypt && encryptionString !== 'ON' && encryptionString !== 'REQ') {
      throw new StatementError('encryption-failed');
    }
    return super.performTlsNegotiation(...call);
  }
}

function connectionFor({ config, password, timeoutMs }: StatementFor<'mssql'>): Connection {
  const connection = new GuardedConnection({
    server: config.host,
    authentication: { type: 'default', options: { userName: config.username, password: password ?? '' } },
    options: {
      port: config.port,
      database: config.database,
      encrypt: config.tls === 'verify-full',
      trustServerCertificate: false,
      ...(config.ca && { cryptoCredentialsDetails: { ca: config.ca } }),
      connectTimeout: Math.min(timeoutMs, 5_000),
      requestTimeout: timeoutMs,
      cancelTimeout: 3_000,
      readOnlyIntent: true,
      appName: 'ziveveze-doz',
      useColumnNames: false,
      rowCollectionOnRequestCompletion: false,
    },
  });
  connection.on('error', () => {}); // the pending call fails
  return connection;
}

/** The client keeps only the last thing that a server says against a sign-in, and not its number. The first is the reason. */
const connected = (connection: Connection) =>
  new Promise<void>((resolve, reject) => {
    let number: number | undefined;
    connection.once('errorMessage', (message) => {
      number = message.number;
    });
    connection.once('end', () => reject(new StatementError('cancelled')));
    connection.connect((error) => (error ? reject(Object.assign(error, { number })) : resolve()));
  });

const execute = (
  connection: Connection,
  { sql, parameters }: StatementFor<'mssql'>,
  found: CollectedRows,
  cancelled: AbortSignal,
) =>
  new Promise<void>((resolve, reject) => {
    let isInexact = false;
    const request = new Request(sql, (error) => {
      if (isInexact) return reject(new StatementError('sqlserver-cast-exact-numeric-to-varchar'));
      const isOurs = found.truncated && error && 'code' in error && error.code === 'ECANCEL';
      return error && !isOurs ? reject(error) : resolve();
    });
    for (const [index, value] of parameters.entries()) request.addParameter(`p${index + 1}`, typeOf(value), value);
    request.on('columnMetadata', (columns) => {
      const list = Array.isArray(columns) ? columns : Object.values(columns);
      found.columns = list.map(({ colName, type }) => ({ name: colName, type: type.name }));
      isInexact ||= found.columns.some(({ type }) => exactNumeric.test(type));
      if (isInexact) request.cancel();
    });
    request.on('row', (columns: { value: unknown }[]) => {
      if (isInexact || found.truncated || cancelled.aborted) return;
      if (!found.add(columns.map(({ value }) => value))) request.cancel();
    });
    cancelled.addEventListener('abort', () => request.cancel());
    connection.execSql(request);
  });

const typeOf = (value: Cell) =>
  typeof value === 'boolean' ? TYPES.Bit : typeof value === 'number' ? TYPES.Float : TYPES.NVarChar;

const failures = new Map<unknown, StatementFailure>([
  [102, 'syntax-error'],
  [156, 'syntax-error'],
  [195, 'unknown-function'],
  [207, 'unknown-column'],
  [208, 'unknown-table'],
  [209, 'ambiguous-column'],
  [245, 'value-not-convertible'],
  [4060, 'database-unknown'],
  [8120, 'column-needs-group-by'],
  [8134, 'division-by-zero'],
  [18452, 'sign-in-refused'],
  [18456, 'sign-in-refused'],
  [18470, 'sign-in-refused'], // the account is disabled,
  [18486, 'sign-in-refused'], // locked,
  [18487, 'sign-in-refused'], // or its password has run out
]);

export function failureOf(error: { code?: unknown; number?: unknown; message?: string }, sql: string): Fault {
  if (error.code === 'ETIMEOUT') return { code: 'timeout' };
  const code = failures.get(error.number);
  if (error.code === 'ELOGIN') return { code: code ?? 'query-failed' };
  if (!code) return connectionFault(error);
  return { code, name: nameIn(sql, /'([^']+)'/.exec(error.message ?? '')?.[1]) };
}
