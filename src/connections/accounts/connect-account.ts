import { type ConnectionSchema, VOPRA_CONNECTION_ID } from '../../contracts/connections/account.js';
import type { ConnectionConnectedSchema, ConnectionConnectSchema } from '../../contracts/connections/connections.js';
import type { ConnectorSchema } from '../../contracts/connections/connector.js';
import { activeLoginStates, ConnectionLoginInputSchema } from '../../contracts/connections/sign-in.js';
import { Refusal } from '../../contracts/operation.js';
import { connectionAccessState } from '../consent/access-state.js';
import { digestId } from '../digest-id.js';
import type { GoogleAdapter } from '../outside-adapters.js';
import { type Transports, transportOf } from '../transports.js';
import { type Accounts, summaryOf } from './accounts.js';
import { withPermitted } from './capability-status.js';

export interface ConnectingServices {
  readonly connections: Accounts;
  readonly transports: Transports;
  readonly google: GoogleAdapter | undefined;
}

/**
 * Brings the user and an agent to one account of a connector: the one that is ready, else one that is signed in, else any. A
 * new one is made only when there is none.
 */
export async function connectAccount(
  { connections, transports, google }: ConnectingServices,
  request: ConnectionConnectSchema,
  signal?: AbortSignal,
): Promise<ConnectionConnectedSchema> {
  const { agentId, capabilities } = request;
  const connector = connections.connectors().find(({ id }) => id === request.connectorId);
  const offered = connector?.capabilities.map(({ id }) => id) ?? [];
  if (!connector || !capabilities.every((id) => offered.includes(id))) {
    throw new Refusal('INVALID_REQUEST', undefined, ['capabilities']);
  }
  const { id, revision } =
    chooseAccount(connections, request) ?? (await createDefault(connections, connector, request));
  const { enabled, pluginEnabled } = connections.inspect(id);
  if (!enabled || !pluginEnabled) {
    throw new Refusal('INVALID_REQUEST', 'Enable this account and integration before connecting.');
  }
  await connections.requestConnect(id, revision, { agentId, capabilities });

  const stateNow = () => connectionAccessState(connections, id, capabilities);
  if (connector.id === 'google-workspace' && google && !isSignedIn(stateNow())) {
    const { login } = await google.signIns.status(id);
    if (!login || !activeLoginStates.includes(login.state)) {
      const { revision: expectedRevision } = connections.get(id);
      const wanted = withPermitted(connections.inspect(id), capabilities);
      await google.signIns.start(ConnectionLoginInputSchema.parse({ id, expectedRevision, capabilities: wanted }));
    }
  }
  await transportOf(transports, connector.id).connect?.(id, signal);

  const state = stateNow();
  const granted = connections.applicationBindings().find(({ connectionId }) => connectionId === id)?.capabilities ?? [];
  const isApproved = capabilities.every((capability) => granted.includes(capability));
  return {
    connection: summaryOf(connections.get(id)),
    phase: isSignedIn(state) ? (isApproved ? 'ready' : 'needs-approval') : 'needs-login',
    loginOperation: loginOperations[connector.id] ?? 'connections.session',
    state,
  };
}

const loginOperations: Readonly<Record<string, ConnectionConnectedSchema['loginOperation']>> = {
  vopra: 'vopra.auth.login',
  'google-workspace': 'connections.login',
};

const isSignedIn = ({ authenticated, missingPermissions }: ConnectionConnectedSchema['state']): boolean =>
  authenticated && missingPermissions.length === 0;

function chooseAccount(
  connections: Accounts,
  { id, connectorId, capabilities }: ConnectionConnectSchema,
): ConnectionSchema | undefined {
  if (id !== undefined) {
    const named = connections.get(id);
    if (named.connectorId !== connectorId) throw new Refusal('INVALID_REQUEST', undefined, ['connectorId']);
    return named;
  }
  const matches = connections.list().filter((account) => account.connectorId === connectorId);
  const signedIn = matches.filter(({ auth }) => auth === 'authorized');
  const ready = signedIn.filter((account) => connectionAccessState(connections, account.id, capabilities).ready);
  const [first, second] = [ready, signedIn, matches].find(({ length }) => length > 0) ?? [];
  if (second) {
    const detail = 'Several accounts exist. List connections and choose an id; no new account was created.';
    throw new Refusal('INVALID_REQUEST', detail, ['id']);
  }
  return first;
}

const createDefault = (
  connections: Accounts,
  connector: ConnectorSchema,
  { label = connector.label }: ConnectionConnectSchema,
): Promise<ConnectionSchema> => {
  // The same on every computer, so that two requests at once mean one account.
  const usual = connector.id === 'vopra' ? VOPRA_CONNECTION_ID : digestId(`default-connection:${connector.id}`);
  const id = connections.wasRemoved(usual) ? crypto.randomUUID() : usual;
  return connections.create({ id, connectorId: connector.id, label });
};
