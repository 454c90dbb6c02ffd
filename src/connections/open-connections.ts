import { join } from 'node:path';
import { databaseConnectors } from '../contracts/connections/database.js';
import { mailConnector } from '../contracts/connections/mail.js';
import type { SecretStorage } from '../platform/desktop.js';
import { Accounts } from './accounts/accounts.js';
import { ConnectionCredentials } from './accounts/connection-credentials.js';
import { ConnectionStore } from './accounts/connection-store.js';
import { ConnectorPlugins } from './accounts/plugins.js';
import { ConnectorSecrets } from './connector-secrets.js';
import { ConnectionReaders } from './connectors/readers.js';
import { ConnectionResults } from './connectors/results.js';
import { type GoogleAdapter, noVopra, type OutsideAdapters, type VopraAdapter } from './outside-adapters.js';
import { openTransports, type Transports } from './transports.js';

/** The accounts, and everybody who speaks to their services. */
export interface Connecting {
  /** The user's accounts at outside services, without their data. */
  readonly connections: Accounts;
  /** All that is remembered of them and of the connectors that the user describes. */
  readonly connectionStore: ConnectionStore;
  readonly connectorPlugins: ConnectorPlugins;
  /** Their passwords and keys, and those of skills. */
  readonly connectorSecrets: ConnectorSecrets;
  readonly transports: Transports;
  /** What was read of accounts in the last minutes. */
  readonly connectionResults: ConnectionResults;
  /** Undefined without its adapter, like its connector. */
  readonly google: GoogleAdapter | undefined;
  readonly vopra: VopraAdapter;
}

/** Fails when the accounts cannot be read, and leaves their file as it is. */
export async function openConnections(
  directory: string,
  storage: SecretStorage,
  { vopra, google: outside }: OutsideAdapters = {},
): Promise<Connecting> {
  const given = [vopra, outside].flatMap((adapter) => adapter?.connector ?? []);
  const connectionStore = new ConnectionStore(join(directory, 'connections.json'), [
    ...given,
    ...databaseConnectors,
    mailConnector,
  ]);
  await connectionStore.load();
  const connections = new Accounts(connectionStore);
  const connectorSecrets = new ConnectorSecrets(join(directory, 'connector-secrets'), storage);
  const credentials = new ConnectionCredentials(join(directory, 'connection-credentials'), storage);
  const google = outside?.open(connections, credentials);
  const ground = { accounts: connections, store: connectionStore, secrets: connectorSecrets, google };
  const transports = openTransports(ground);
  return {
    connections,
    connectionStore,
    connectorPlugins: new ConnectorPlugins(connectionStore),
    connectorSecrets,
    transports,
    connectionResults: new ConnectionResults(new ConnectionReaders({ ...ground, transports }), connections),
    google,
    vopra: vopra?.open(connections) ?? noVopra,
  };
}
