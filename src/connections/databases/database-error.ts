import { Refusal } from '../../contracts/operation.js';

/**
 * Ends a request to a database. The code is all that is told of it, with the name in the caller's own statement that is
 * wrong: servers quote data and secrets.
 */
export class DatabaseError extends Refusal {
  constructor(code: string, name?: string) {
    super('CONNECTION_READ_FAILED', name === undefined ? code : `${code}: ${name}`);
  }
}
