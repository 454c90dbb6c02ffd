export type { ConnectedAccounts } from './connected-accounts.js';
export {
  type Account,
  type AvailableConnection,
  availableConnections,
  type Connections,
  hasConsent,
  type InspectedAccount,
} from './connections.js';
export type { ReviewServices } from './consent/review.js';
export { type Connecting, type Disclosing, openConnections, openDisclosure } from './open-connections.js';
export { type CollectionCommands, noVopra, type OutsideAdapters, type VopraAdapter } from './outside-adapters.js';
