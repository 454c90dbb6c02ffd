import type { ErrorCode } from '../contracts/failure.js';
import { Refusal } from '../contracts/operation.js';

const codes = {
  'not-found': 'CONNECTION_NOT_FOUND',
  conflict: 'CONNECTION_CONFLICT',
  'connector-unavailable': 'CONNECTOR_UNAVAILABLE',
  'invalid-configuration': 'INVALID_REQUEST',
  'invalid-evidence': 'INVALID_REQUEST',
  limit: 'INVALID_REQUEST',
} as const satisfies Readonly<Record<string, ErrorCode>>;

const FULL = 'The application keeps no more of these: their limit is reached.';

/** Refuses a change of accounts, or of what belongs to them. */
export class ConnectionError extends Refusal {
  constructor(
    readonly reason: keyof typeof codes,
    detail = reason === 'limit' ? FULL : undefined,
  ) {
    super(codes[reason], detail);
    this.message = reason;
  }
}

/** What stood in the way of reading account data, where a fixed word says it. */
export type ReadObstacle =
  | 'needs-login'
  | 'missing-scope'
  | 'forbidden'
  | 'disabled'
  | 'connection-changed'
  | 'too-large'
  | 'unreachable'
  | 'gone'
  | 'cancelled'
  | 'client-not-configured'
  | 'invalid-response'
  | 'unsupported-format'
  | 'admin-required'
  | 'not-found'
  | 'read-capacity';

const READ_CAPACITY =
  'read-capacity: At most four reads or unfinished results may be active. Finish existing nextCursor pages before starting another batch. Keep completed work; do not restart the whole batch. If no result can be continued, report partial coverage and ask to continue later.';

/** Ends a read or a check of account data. */
export class ConnectionReadError extends Refusal {
  constructor(
    readonly reason: ReadObstacle,
    detail: string = reason === 'read-capacity' ? READ_CAPACITY : reason,
    fields: readonly string[] = [],
  ) {
    super('CONNECTION_READ_FAILED', detail, fields);
  }
}

/** Input or answer of a connector is not as its reviewed definition says. The fields name declared things only. */
export class ConnectorContractError extends ConnectionReadError {
  constructor(fields: readonly string[]) {
    super(
      'invalid-response',
      'Input or response does not match the reviewed data contract. Review the declared fields and format with the user.',
      fields,
    );
  }
}

/** Ends a sign-in through a provider's own pages. The code says why. */
export class ConnectionLoginError extends Refusal {
  constructor(code: string) {
    super('CONNECTION_LOGIN_UNAVAILABLE', code);
  }
}
