export { type ConnectedAccounts, connectAccounts } from './connected-accounts.js';
export {
  type Account,
  type AvailableConnection,
  availableConnections,
  type Connections,
  type Connector,
  hasConsent,
  type InspectedAccount,
} from './connections.js';
export { ConnectorSecrets } from './connector-secrets.js';
export { DisclosureApprovals } from './consent/disclosure-approvals.js';
export type { ReviewServices } from './consent/review.js';
export { type Connecting, openConnections } from './open-connections.js';
export { noVopra, type OutsideAdapters, type VopraAdapter } from './outside-adapters.js';
export { closeTransports } from './transports.js';
