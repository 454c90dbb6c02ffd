import { expect, test } from 'vitest';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import { isTrial, type TrialRecord } from './setup-trial.js';

const time = '2027-01-01T10:00:00.000Z';
const account = { connectionId: 'mail', capabilities: ['mail.read'] };
const setup = { agentId: 'writer', ...account, resumedAt: time } as unknown as ConnectionSetupSchema;

test.each<[operation: string, connectorId: string, isTrial: boolean, change?: object]>([
  ['mail.message', 'standard-mail', true],
  ['database.query', 'sql-sqlite', true],
  ['database.cancel', 'sql-sqlite', false],
  ['vopra.cli.run', 'vopra', true],
  ['vopra.cli.run', 'standard-mail', false],
  ['mail.message', 'standard-mail', false, { connectionSources: [{ ...account, capabilities: ['mail.send'] }] }],
  ['mail.message', 'standard-mail', false, { tools: [{ operation: 'mail.message', status: 'succeeded' }] }],
])('%s shows what an account at %s is good for: %s %j', (operation, connectorId, expected, change) => {
  const record = {
    outcome: { target: { id: 'writer' }, status: 'succeeded', startedAt: time },
    tools: [{ operation, status: 'succeeded', operationSucceeded: true }],
    connectionSources: [account],
    ...change,
  } as unknown as TrialRecord;
  expect(isTrial(record, setup, connectorId)).toBe(expected);
});
