import { type ServerFault, serverFaultOf } from '../../server-fault.js';
import type { StatementFailure } from './statement.js';

/** Why a statement has failed. */
export interface Fault {
  readonly code: StatementFailure;
  /** What is wrong in the statement, as it stands there: servers may quote data, and their own texts go no further. */
  readonly name?: string | undefined;
}

const connection: Readonly<Record<ServerFault, StatementFailure>> = {
  'sign-in': 'sign-in-refused',
  certificate: 'certificate-not-trusted',
  encryption: 'encryption-failed',
  name: 'server-unknown',
  address: 'server-unreachable',
};

/** The fault when something failed that is no matter of the statement. */
export function connectionFault(error: { code?: unknown; cause?: unknown }): Fault {
  const { cause } = error;
  const [reason] = cause instanceof AggregateError ? cause.errors : [cause]; // one for each address of the server
  const fault = serverFaultOf(error) ?? serverFaultOf(Object(reason));
  return { code: fault ? connection[fault] : 'query-failed' };
}

/** The name, if the statement itself has it. */
export function nameIn(sql: string, name = ''): string | undefined {
  const last = name.split('.').at(-1) ?? '';
  return last && sql.toLowerCase().includes(last.toLowerCase()) ? name.slice(0, 100) : undefined;
}
