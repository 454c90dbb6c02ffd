import type { DatabaseConfigurationSchema, DatabasePageSchema } from '../../../contracts/connections/database.js';
import type { Fault } from './failure.js';

export type Cell = DatabasePageSchema['rows'][number][number];

/** All that a process needs for its one statement. */
export interface Statement<Configuration = DatabaseConfigurationSchema> {
  readonly config: Configuration;
  readonly password: string | null;
  readonly sql: string;
  readonly parameters: readonly Cell[];
  readonly maxRows: number;
  readonly timeoutMs: number;
}
export type StatementFor<Engine extends DatabaseConfigurationSchema['engine']> = Statement<
  Extract<DatabaseConfigurationSchema, { engine: Engine }>
>;

/** What the process is told: first the statement, then perhaps to end it. */
export type StatementRequest = Statement | { readonly cancel: true };

export interface StatementResult extends Pick<DatabasePageSchema, 'columns' | 'rows'> {
  /** There was at least one row more. */
  readonly truncated: boolean;
}

export type StatementFailure =
  | 'timeout'
  | 'lock-timeout'
  | 'query-rejected'
  | 'sqlserver-cast-exact-numeric-to-varchar'
  | 'cancelled'
  | 'sqlite-runtime-unsupported'
  | 'sign-in-refused'
  | 'certificate-not-trusted'
  | 'encryption-failed'
  | 'server-unknown'
  | 'server-unreachable'
  | 'database-unknown'
  | 'unknown-column'
  | 'unknown-table'
  | 'unknown-function'
  | 'ambiguous-column'
  | 'column-needs-group-by'
  | 'syntax-error'
  | 'types-differ'
  | 'value-not-convertible'
  | 'division-by-zero'
  | 'query-failed';

/** The only answer of the process. The texts of servers stay in there. */
export type StatementReply = ({ readonly ok: true } & StatementResult) | ({ readonly ok: false } & Fault);

export class StatementError extends Error {
  constructor(readonly code: StatementFailure) {
    super(code);
  }
}
