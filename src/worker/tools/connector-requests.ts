import type { z } from 'zod';
import type { OperationId } from '../../contracts/catalogue.js';
import { ChangePrepareSchema } from '../../contracts/connections/changes.js';
import { databaseInputs, databaseOperations } from '../../contracts/connections/database.js';
import { mailAgentOperations, mailCapability, mailInputs } from '../../contracts/connections/mail.js';
import {
  ConnectionReadSchema,
  ConnectionResultSchema,
  type ReadAction,
  readCapability,
} from '../../contracts/connections/reads.js';
import * as texts from './connector-texts.js';

/** What a model can ask of an account, as a tool of its own. */
export interface ConnectorRequest {
  readonly name: string;
  readonly label: string;
  readonly description: string;
  readonly operation: OperationId;
  /** The tool exists for the accounts of the task that have one of these. */
  readonly capabilities: readonly string[];
  readonly input: z.ZodObject;
  /** The field that names the account. */
  readonly account: 'id' | 'connectionId';
  /** What the model is told of the `account` field. */
  readonly accountText?: string;
  /** Sent along with what the model says. */
  readonly fixed?: Readonly<Record<string, string>>;
}

const byId = { account: 'id' } as const;

const readRequest = (option: (typeof ConnectionReadSchema.options)[number]): ConnectorRequest => {
  const action: ReadAction = option.shape.action.value;
  const isOwn = action === 'connector.read';
  return {
    ...byId,
    name: isOwn ? 'connector_read' : `google_${action.replace('.', '_')}`,
    label: isOwn ? 'Read connected service' : `Google ${action}`,
    description: texts.readUsage[action] + (isOwn ? texts.connectorGuidance : texts.resultGuidance),
    operation: 'connections.read',
    capabilities: [readCapability(action)],
    input: (option as z.ZodObject).omit({ action: true }),
    accountText: 'Connected account UUID for this task.',
    fixed: { action },
  };
};

const resultRequest = (name: string, label: string, capabilities: readonly string[]): ConnectorRequest => ({
  ...byId,
  name,
  label,
  capabilities,
  description: texts.continuation,
  operation: 'connections.result',
  input: ConnectionResultSchema,
});

export const connectorRequests: readonly ConnectorRequest[] = [
  ...ConnectionReadSchema.options.map(readRequest),
  {
    name: 'connector_prepare_change',
    label: 'Prepare connected-service change',
    description: texts.preparation,
    operation: 'connections.changes.prepare',
    capabilities: ['connector.write'],
    input: ChangePrepareSchema,
    account: 'connectionId',
  },
  resultRequest('connector_result', 'Connected service result continuation', ['connector.read']),
  resultRequest('google_result', 'Google result continuation', ['gmail.read', 'calendar.read', 'drive.read']),
  ...mailAgentOperations.map(
    (operation): ConnectorRequest => ({
      ...byId,
      operation,
      name: operation.replace('.', '_'),
      label: operation,
      description: operation === 'mail.prepare' ? texts.mailPreparation : texts.mailReading,
      capabilities: [mailCapability(operation)],
      input: mailInputs[operation],
    }),
  ),
  ...databaseOperations
    .filter((operation) => operation !== 'database.test')
    .map(
      (operation): ConnectorRequest => ({
        ...byId,
        operation,
        name: operation.replace('.', '_'),
        label: operation,
        description: texts.databaseReading,
        capabilities: ['database.read'],
        input: databaseInputs[operation],
      }),
    ),
];
