import type { Call } from '../../contracts/call.js';
import { database } from '../../contracts/connections/database.js';
import { Refusal } from '../../contracts/operation.js';
import { explaining, serve } from '../../contracts/serve.js';
import type { Databases } from '../databases/databases.js';
import type { DatabaseCaller } from '../databases/running-statements.js';

const FAILED = 'Database operation failed. Check configuration and access.';

const callerOf = ({ agent, signal }: Call): DatabaseCaller => ({ owner: agent?.executionId ?? 'local', signal });

export const databaseHandlers = ({ transports: { databases } }: { transports: { databases: Databases } }) =>
  explaining(
    // What others say can quote the secret.
    (error) =>
      error instanceof Refusal && error.code === 'CONNECTION_READ_FAILED'
        ? error
        : new Refusal('CONNECTION_READ_FAILED', FAILED).because(error),
    serve(database, {
      'database.test': (input, { signal }) => databases.test(input, signal),
      'database.schemas': (input, call) => databases.schemas(input, callerOf(call)),
      'database.describe': (input, call) => databases.describe(input, callerOf(call)),
      'database.query': (input, call) => databases.query(input, callerOf(call)),
      'database.result': (input, call) => databases.result(input, callerOf(call)),
      'database.cancel': (input, call) => databases.cancel(input, callerOf(call)),
    }),
  );
