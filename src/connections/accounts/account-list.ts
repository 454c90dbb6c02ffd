import {
  type ConnectionCreateSchema,
  type ConnectionSchema,
  VOPRA_CONNECTION_ID,
} from '../../contracts/connections/account.js';
import type { ConnectorSchema } from '../../contracts/connections/connector.js';
import { ConnectionError } from '../errors.js';
import { isAsAsked, requireConfiguration, requireOwnSettings } from './account-changes.js';
import type { ConnectionState } from './connection-store.js';

const MAX_ACCOUNTS = 100;

/** The state with one more account, or as it is when the request has been carried out before. */
export function withAccount(
  { connections, removedConnectionIds }: ConnectionState,
  { label, ...request }: ConnectionCreateSchema,
  connector: ConnectorSchema | undefined,
  updatedAt: string,
): Partial<ConnectionState> {
  const { id, connectorId } = request;
  if (removedConnectionIds.includes(id)) throw new ConnectionError('conflict');
  if (!connector) throw new ConnectionError('connector-unavailable');
  if (connectorId === 'vopra' && id !== VOPRA_CONNECTION_ID) throw new ConnectionError('invalid-configuration');
  requireConfiguration(connector, request.configuration);
  requireOwnSettings(connectorId, request);
  const existing = connections.find((account) => account.id === id);
  if (existing) {
    if (isAsAsked(existing, { ...request, label })) return {};
    throw new ConnectionError('conflict');
  }
  if (connections.length >= MAX_ACCOUNTS) throw new ConnectionError('limit');
  const account: ConnectionSchema = {
    ...request,
    label,
    revision: 1,
    enabled: true,
    auth: 'needs-login',
    authorizationGeneration: 0,
    grantedScopes: [],
    evidence: [],
    checkedConnectorVersion: null,
    updatedAt,
  };
  return { connections: [...connections, account] };
}

/** The state without an account that nobody has ever signed in. */
export function withoutUnused(
  { connections, setups }: ConnectionState,
  id: string,
  revision: number,
): Partial<ConnectionState> {
  const account = connections.find((candidate) => candidate.id === id);
  if (!account) throw new ConnectionError('not-found');
  if (account.revision !== revision) throw new ConnectionError('conflict');
  const isUnused = account.authorizationGeneration === 0 && account.grantedScopes.length === 0;
  if (!isRemovable(account) || !isUnused || setups.some(({ connectionId }) => connectionId === id)) {
    throw new ConnectionError('invalid-configuration');
  }
  return { connections: connections.filter((candidate) => candidate !== account) };
}

/**
 * The state without a disconnected account and what was to be made of it. Its id is never used again, since old records
 * name it.
 */
export function withoutDisconnected(
  { connections, creations, setups, removedConnectionIds }: ConnectionState,
  id: string,
  revision: number,
  updatedAt: string,
): Partial<ConnectionState> {
  const account = connections.find((candidate) => candidate.id === id);
  if (account?.revision !== revision) throw new ConnectionError('conflict');
  if (!isRemovable(account)) throw new ConnectionError('invalid-configuration');
  const cancelled = <Record extends { revision: number }>(record: Record) => ({
    ...record,
    state: 'cancelled' as const,
    revision: record.revision + 1,
    updatedAt,
  });
  return {
    connections: connections.filter((candidate) => candidate !== account),
    removedConnectionIds: [...removedConnectionIds, id],
    creations: creations.map((creation) =>
      creation.connectionId === id ? { ...cancelled(creation), connectionId: null, setupId: null } : creation,
    ),
    setups: setups.map((setup) => (setup.connectionId === id ? cancelled(setup) : setup)),
  };
}

const isRemovable = ({ connectorId, auth, applicationGrant }: ConnectionSchema): boolean =>
  connectorId !== 'vopra' && auth === 'needs-login' && !applicationGrant;
