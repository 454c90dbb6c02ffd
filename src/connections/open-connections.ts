import { join } from 'node:path';
import { databaseConnectors } from '../contracts/connections/database.js';
import { mailConnector } from '../contracts/connections/mail.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import type { SecretStorage } from '../platform/desktop.js';
import { Accounts } from './accounts/accounts.js';
import { ConnectionCredentials } from './accounts/connection-credentials.js';
import { ConnectionStore } from './accounts/connection-store.js';
import { ConnectorPlugins } from './accounts/plugins.js';
import { type ConnectedAccounts, type ConnectedServices, connectAccounts } from './connected-accounts.js';
import { ConnectorSecrets } from './connector-secrets.js';
import { ConnectionReaders } from './connectors/readers.js';
import { ConnectionResults } from './connectors/results.js';
import { DisclosureApprovals } from './consent/disclosure-approvals.js';
import { installedAdapters } from './installed-adapters.js';
import { type GoogleAdapter, noVopra, type OutsideAdapters, type VopraAdapter } from './outside-adapters.js';
import { closeTransports, openTransports, type Transports } from './transports.js';

/** The accounts, and everybody who speaks to their services. */
export interface Connecting {
  /** The user's accounts at outside services, without their data. */
  readonly connections: Accounts;
  /** All that is remembered of the accounts and of the connectors that the user describes. */
  readonly connectionStore: ConnectionStore;
  readonly connectorPlugins: ConnectorPlugins;
  /** The passwords and keys of accounts, and those of skills. */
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
  { directory, roster }: Ground,
  storage: SecretStorage,
  adapters?: OutsideAdapters,
): Promise<Opened<Connecting>> {
  const { vopra: installed, google: outside } = adapters ?? (await installedAdapters(directory));
  const given = [installed, outside].flatMap((adapter) => adapter?.connector ?? []);
  const store = new ConnectionStore(join(directory, 'connections.json'), [
    ...given,
    ...databaseConnectors,
    mailConnector,
  ]);
  await store.load();
  const connectionStore = roster.add('connections', store, {
    close: (store) => store.settled(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  const connections = new Accounts(store);
  const secrets = new ConnectorSecrets(join(directory, 'connector-secrets'), storage);
  const credentials = new ConnectionCredentials(join(directory, 'connection-credentials'), storage);
  const google = roster.add('account sign-ins', outside?.open(connections, credentials), {
    close: (google) => google?.signIns.dispose(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  const vopra = roster.add('vopra', installed?.open(connections) ?? noVopra, {
    close: (vopra) => vopra.close(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  const reached = { directory, accounts: connections, store, secrets, credentials, google, vopra };
  const transports = roster.add('account services', openTransports(reached), {
    close: closeTransports,
    holdsWorkspace: null,
    isAtWork: null,
  });
  return {
    connections: quiet(connections),
    connectionStore,
    connectorPlugins: quiet(new ConnectorPlugins(store)),
    connectorSecrets: quiet(secrets),
    transports,
    connectionResults: quiet(new ConnectionResults(new ConnectionReaders({ ...reached, transports }), connections)),
    google,
    vopra,
  };
}

/** What runs of agents have of the accounts, and the user's say in it. */
export interface Disclosing {
  /** The data of the user's accounts, and the approval to show it to a model. */
  readonly accounts: ConnectedAccounts;
  /** The approvals that the user gives for a single agent. */
  readonly approvals: DisclosureApprovals;
}

export const openDisclosure = (services: ConnectedServices): Opened<Disclosing> => ({
  accounts: quiet(connectAccounts(services)),
  approvals: quiet(new DisclosureApprovals(services)),
});
