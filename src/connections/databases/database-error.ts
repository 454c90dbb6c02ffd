import { Refusal } from '../../contracts/operation.js';

/** Ends a request to a database. The code is all that is told of it: servers quote data and secrets. */
export class DatabaseError extends Refusal {
  constructor(code: string) {
    super('CONNECTION_READ_FAILED', code);
  }
}
