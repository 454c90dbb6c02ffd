import { includesConnectionSources } from '../../../contracts/connections/connection-bindings.js';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import type { ExecutionRecordSchema } from '../../../contracts/executions/execution-record.js';

export type TrialRecord = Pick<ExecutionRecordSchema, 'outcome' | 'tools' | 'connectionSources'>;

/** What an agent does with the data of an account. */
const usesAccount =
  /^(connections\.read|mail\.(folders|search|message|prepare)|database\.(schemas|describe|query|result))$/;

/** Whether the run shows that the agent of the guide can do its task with the account. The user judges the result. */
export function isTrial(
  { outcome, tools, connectionSources = [] }: TrialRecord,
  { agentId, connectionId, capabilities, resumedAt }: ConnectionSetupSchema,
  connectorId: string,
): boolean {
  const proves = (operation = '') =>
    usesAccount.test(operation) || (connectorId === 'vopra' && operation === 'vopra.cli.run');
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
