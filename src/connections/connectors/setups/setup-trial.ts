import { isAmong, type OperationId } from '../../../contracts/catalogue.js';
import { includesConnectionSources } from '../../../contracts/connections/connection-bindings.js';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';

export type TrialRecord = Pick<ExecutionRecordSchema, 'outcome' | 'tools' | 'connectionSources'>;

/** What an agent does with the data of an account. */
const usesAccount: readonly OperationId[] = [
  'connections.read',
  ...(['mail.folders', 'mail.search', 'mail.message', 'mail.prepare'] as const),
  ...(['database.schemas', 'database.describe', 'database.query', 'database.result'] as const),
];

/** Whether the run shows that the agent of the guide can do its task with the account. The user judges the result. */
export function isTrial(
  { outcome, tools, connectionSources = [] }: TrialRecord,
  { agentId, connectionId, capabilities, resumedAt }: ConnectionSetupSchema,
  connectorId: string,
): boolean {
  const proves = (operation = '') =>
    isAmong(operation, usesAccount) || (connectorId === 'vopra' && operation === 'vopra.cli.run');
  return (
    outcome.target.id === agentId &&
    outcome.status === 'succeeded' &&
    Date.parse(outcome.startedAt) >= Date.parse(resumedAt) &&
    tools.some(
      ({ status, operation, operationSucceeded }) =>
        status === 'succeeded' && operationSucceeded === true && proves(operation),
    ) &&
    includesConnectionSources(connectionSources, [{ connectionId, capabilities }])
  );
}
