import { expect, test } from 'vitest';
import { noAccounts } from '../../connections/connected-accounts.fixture.js';
import { createTestInvoker, databaseAccount, mailAccount } from './invoker.fixture.js';

test.each([
  ['database.query', { connectionId: databaseAccount, sql: 'SELECT 1' }, ['id', 'input']],
  ['mail.folders', { id: 'first' }, ['id']],
])('an agent that asks for account data in a wrong way learns what is wrong: %s', async (operation, input, fields) => {
  const { ask } = createTestInvoker({ accounts: noAccounts });
  const mayRead = {
    enabledConnectors: ['standard-mail', 'sql-sqlite'],
    selectedConnectionIds: [mailAccount, databaseAccount],
  };
  const error = { code: 'INVALID_REQUEST', invalidParameters: fields };
  expect(await ask([operation, input], mayRead)).toMatchObject({ error });
});
