import type { CreationSchema, CreationUpdateSchema } from '../../../contracts/connections/creations.js';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import { hasRepeats } from '../../../contracts/identifiers.js';
import type { ConnectionStore } from '../../accounts/connection-store.js';
import { ConnectionError } from '../../errors.js';
import { findDraft } from '../drafts.js';

type Mappings = CreationSchema['mappings'];

/** Compared as texts: what stands in another order is something else. */
export const isEqualText = (left: unknown, right: unknown): boolean => JSON.stringify(left) === JSON.stringify(right);

/**
 * The request with its update. What rests on something that has changed is taken away, and what the update says of it comes
 * afterwards: so the order of the steps counts.
 */
export function revisedCreation(
  creation: CreationSchema,
  update: CreationUpdateSchema,
  store: ConnectionStore,
): CreationSchema {
  let next = creation;
  const set = (change: Partial<CreationSchema>) => {
    next = { ...next, ...change };
  };
  const { custom, needs, connectorId, connectionId, mappings, setupId, state } = update;
  if (custom && !isEqualText(custom, next.custom)) {
    require(next.connectionId === null);
    set({ custom, connectorId: null, mappings: [], setupId: null });
  }
  if (needs && !isEqualText(needs, next.needs)) set({ needs, mappings: [], setupId: null });
  if (connectorId !== undefined && connectorId !== next.connectorId) {
    const isKnown = connectorId === null || store.connector(connectorId) || findDraft(store.state.drafts, connectorId);
    if (!isKnown) throw new ConnectionError('connector-unavailable');
    set({ connectorId, connectionId: null, setupId: null, mappings: [] });
  }
  if (connectionId !== undefined) {
    const account = store.state.connections.find(({ id }) => id === connectionId);
    require(connectionId === null || (account && account.connectorId === next.connectorId));
    if (connectionId !== next.connectionId) set({ connectionId, setupId: null });
  }
  if (mappings) {
    require(isMapped(next, mappings, store));
    if (!isEqualText(mappings, next.mappings)) set({ mappings, setupId: null });
  }
  if (setupId !== undefined) {
    const setup = store.state.setups.find(({ id }) => id === setupId);
    require(setupId === null || isProvenBy(next, setup));
    set({ setupId });
  }
  return { ...next, state: state ?? next.state, revision: creation.revision + 1, updatedAt: store.timestamp() };
}

function require(condition: unknown): void {
  if (!condition) throw new ConnectionError('invalid-configuration');
}

/** Whether each requirement is served by a capability that does what it asks for. */
function isMapped({ needs, connectorId }: CreationSchema, mappings: Mappings, store: ConnectionStore): boolean {
  if (mappings.length === 0) return true;
  if (connectorId === null) return false;
  const { capabilities } = store.connectorDescription(connectorId);
  const ids = mappings.map(({ requirementId }) => requirementId);
  return (
    !hasRepeats(ids) &&
    mappings.every(({ requirementId, capabilityId }) => {
      const access = needs.requirements.find(({ id }) => id === requirementId)?.access;
      return (
        access && capabilities.some((capability) => capability.id === capabilityId && capability.access === access)
      );
    })
  );
}

/** Whether the guide proves exactly what is asked for. */
export const isProvenBy = (
  { needs, connectionId, mappings }: CreationSchema,
  setup: ConnectionSetupSchema | undefined,
): boolean =>
  setup?.connectionId === connectionId &&
  setup.task === needs.intent &&
  mappings.every(({ capabilityId }) => setup.capabilities.includes(capabilityId));
