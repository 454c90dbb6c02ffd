import type { AgentRecordSchema } from '../agents/agent.js';
import { type ResourceSelectionSchema, selectedBindings } from '../agents/resource-selection.js';
import type { ConnectionBindingsSchema } from './connection-bindings.js';

/** As much of a connected account as its selection needs. */
interface Account {
  readonly id: string;
  readonly connectorId: string;
}

/** The accounts that an agent may use of those given: what its selection allows or, without one, what its connectors reach. */
export function filterConnectorBindings(
  bindings: ConnectionBindingsSchema,
  accounts: readonly Account[],
  enabledConnectors?: readonly string[],
  selection?: ResourceSelectionSchema,
): ConnectionBindingsSchema {
  if (selection || !enabledConnectors) return selectedBindings(bindings, selection);
  return bindings.filter(({ connectionId }) =>
    accounts.some(({ id, connectorId }) => id === connectionId && enabledConnectors.includes(connectorId)),
  );
}

/** The connectors that an agent uses: those of the accounts that it has selected or, without a selection, its own list. */
export function selectedConnectorIds(
  {
    resourceSelection,
    enabledConnectors = [],
  }: Partial<Pick<AgentRecordSchema, 'resourceSelection' | 'enabledConnectors'>>,
  accounts: readonly Account[],
): string[] {
  if (!resourceSelection) return [...enabledConnectors];
  const connectors = resourceSelection.connections.flatMap(({ connectionId }) =>
    accounts.filter(({ id }) => id === connectionId).map(({ connectorId }) => connectorId),
  );
  return [...new Set(connectors)];
}

/** The accounts of one task: those that the user chose, the only account of each other service, and all of VOPRA. */
export function effectiveConnectionSelection(
  accounts: readonly Account[],
  bindings: ConnectionBindingsSchema,
  chosen: readonly string[] = [],
): string[] {
  const serviceOf = (connectionId: string) => accounts.find(({ id }) => id === connectionId)?.connectorId;
  const bound = bindings.map(({ connectionId }) => connectionId).filter((id) => serviceOf(id) !== undefined);
  const chosenServices = new Set(chosen.map(serviceOf));
  const inherited = bound.filter(
    (id) =>
      !chosenServices.has(serviceOf(id)) && bound.filter((other) => serviceOf(other) === serviceOf(id)).length === 1,
  );
  const shared = bound.filter((id) => serviceOf(id) === 'vopra');
  return [...new Set([...chosen, ...inherited, ...shared])];
}
