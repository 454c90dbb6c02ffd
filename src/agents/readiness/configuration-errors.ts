import type { Connections } from '../../connections/service.js';
import type { FieldErrorSchema } from '../../contracts/agents/agents.js';
import type {
  ConnectionBindingSchema,
  ConnectionBindingsSchema,
} from '../../contracts/connections/connection-bindings.js';

/** The accounts that an agent cannot be given as they stand there. */
export const bindingErrors = (connections: Connections, bindings: ConnectionBindingsSchema = []): FieldErrorSchema[] =>
  bindings.flatMap((binding, index) => {
    const message = bindingFault(connections, binding);
    return message === undefined ? [] : [{ field: `connections.${index}`, message }];
  });

function bindingFault(
  connections: Connections,
  { connectionId, capabilities }: ConnectionBindingSchema,
): string | undefined {
  let connectorId: string;
  try {
    ({ connectorId } = connections.inspect(connectionId));
  } catch {
    return 'Connection is not available. Inspect connections.list.';
  }
  const declared = connections.connectors().find(({ id }) => id === connectorId)?.capabilities;
  const isDeclared = (capability: string) => declared?.some(({ id }) => id === capability);
  return capabilities.every(isDeclared) ? undefined : 'Choose an existing connection and its declared capabilities.';
}

/**
 * The connectors that nobody answers to. The `present` ones of an agent are no fault of a change: some come with the
 * application, and wait until the user has set up their service.
 */
export function connectorConfigurationErrors(
  connections: Connections,
  connectorIds: readonly string[] = [],
  present: readonly string[] = [],
): FieldErrorSchema[] {
  const registered = new Set([...present, ...connections.connectors().map(({ id }) => id)]);
  return connectorIds.flatMap((id, index) => {
    const message = `Connector ${id} is unavailable. Discover supported IDs with connectors.list.`;
    return registered.has(id) ? [] : [{ field: `enabledConnectors.${index}`, message }];
  });
}
