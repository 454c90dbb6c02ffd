export {
  type Account,
  type AvailableConnection,
  availableConnections,
  type Connections,
  type Connector,
  hasConsent,
  type InspectedAccount,
  noConnections,
} from './accounts.js';
export { type ConnectedAccounts, noAccounts } from './connected-accounts.js';
export { ConnectorSecrets } from './connector-secrets.js';
export { type GoogleSignIns, noVopra, type VopraAdapter } from './outside-adapters.js';
