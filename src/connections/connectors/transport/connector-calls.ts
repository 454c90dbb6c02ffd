import type {
  ConnectorParametersSchema,
  TransportDefinitionSchema,
  TransportOperationSchema,
} from '../../../contracts/connections/transport-definition.js';
import type { ConnectorSecrets } from '../../connector-secrets.js';
import { ConnectionReadError } from '../../errors.js';
import { parameters as checkedParameters } from '../data-contract/parameters.js';
import { response, writtenAnswer } from '../data-contract/response.js';
import { commandArguments, commandEnvironment } from './command.js';
import { secretFor } from './connector-secret.js';
import { requestUrl, sendRequest } from './http-request.js';
import { MAX_ANSWER_BYTES, runCli } from './run-cli.js';

/** One operation of a program or a web service, with the values of one task. */
export interface ConnectorCall {
  readonly connectionId: string;
  readonly definition: TransportDefinitionSchema;
  readonly operation: TransportOperationSchema;
  readonly parameters: ConnectorParametersSchema;
  readonly signal?: AbortSignal | undefined;
  /** Throws when nothing may go out any more. Asked at the last moment. */
  readonly authorize?: () => void;
}

export interface ConnectorAnswer {
  /** As the operation has declared it. */
  readonly value: unknown;
  /** The `value` as a text: JSON, unless the operation answers with a text. */
  readonly content: string;
  readonly source: string;
}

/** The operation with this id, when the values are what it has declared. */
export function operationOf(
  { operations }: TransportDefinitionSchema,
  id: string,
  parameters: ConnectorParametersSchema,
): TransportOperationSchema {
  const operation = operations.find((candidate) => candidate.id === id);
  if (!operation) throw new ConnectionReadError('not-found');
  checkedParameters(operation, parameters);
  return operation;
}

/** Carries out what definitions declare: nothing else goes out, and nothing else comes back. */
export class ConnectorCalls {
  constructor(private readonly secrets: Pick<ConnectorSecrets, 'get'>) {}

  async call(call: ConnectorCall): Promise<ConnectorAnswer> {
    const { definition, operation, signal } = call;
    checkedParameters(operation, call.parameters);
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    const secret = await this.#secretOf(call);
    const { text, source } = await (definition.transport === 'cli' ? runCommand(call, secret) : request(call, secret));
    if (Buffer.byteLength(text) > MAX_ANSWER_BYTES) throw new ConnectionReadError('too-large');
    if (secret && holdsSecret(text, secret)) throw new ConnectionReadError('forbidden');
    const value = response(operation, text);
    const content = writtenAnswer(operation, value);
    if (secret && holdsSecret(content, secret)) throw new ConnectionReadError('forbidden');
    return { value, content, source };
  }

  async #secretOf({ connectionId, definition }: ConnectorCall): Promise<string | undefined> {
    if (!hasSecret(definition.auth)) return undefined;
    const stored = await this.secrets.get(connectionId);
    const secret = stored && secretFor(definition, stored);
    if (!secret) throw new ConnectionReadError('needs-login');
    return secret;
  }
}

/** JSON has several ways to write a text, of which the service may have used any. */
const holdsSecret = (text: string, secret: string): boolean =>
  [secret, Buffer.from(secret).toString('base64'), JSON.stringify(secret).slice(1, -1)].some((form) =>
    text.includes(form),
  );

export const hasSecret = ({ kind }: TransportDefinitionSchema['auth']): boolean =>
  kind !== 'none' && kind !== 'external';

async function runCommand(call: ConnectorCall, secret: string | undefined) {
  const { definition, operation, signal, authorize } = call;
  const args = commandArguments(call);
  const environment = commandEnvironment(definition, secret);
  authorize?.();
  const text = await runCli(definition.executable ?? '', args, environment, signal);
  return { text, source: `cli:${definition.id}/${operation.id}` };
}

async function request(call: ConnectorCall, secret: string | undefined) {
  const url = requestUrl(call);
  call.authorize?.();
  return { text: await sendRequest(call, url, secret), source: url.href };
}
