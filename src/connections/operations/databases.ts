import type { Call } from '../../contracts/call.js';
import { database } from '../../contracts/connections/database.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import type { Databases } from '../databases/databases.js';
import type { DatabaseCaller } from '../databases/running-statements.js';
import { refusingInWords } from './answers.js';

const FAILED = 'Database operation failed. Check configuration and access.';

const callerOf = ({ agent, signal }: Call): DatabaseCaller => ({ owner: agent?.executionId ?? 'local', signal });

export const databaseHandlers = ({ transports: { databases } }: { transports: { databases: Databases } }) =>
  refusingInWords(
    serve(database, {
      'database.test': (input, _refuse, { signal }) => databases.test(input, signal),
      'database.schemas': (input, _refuse, call) => databases.schemas(input, callerOf(call)),
      'database.describe': (input, _refuse, call) => databases.describe(input, callerOf(call)),
      'database.query': (input, _refuse, call) => databases.query(input, callerOf(call)),
      'database.result': (input, _refuse, call) => databases.result(input, callerOf(call)),
      'database.cancel': (input, _refuse, call) => databases.cancel(input, callerOf(call)),
    }),
    // What others say can quote the secret.
    (error) =>
      error instanceof Refusal && error.code === 'CONNECTION_READ_FAILED'
        ? error
        : new Refusal('CONNECTION_READ_FAILED', FAILED).because(error),
  );
