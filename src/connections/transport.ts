import type { ConnectionConfigureSchema } from '../contracts/connections/account.js';
import type { ConnectionToolsSchema } from '../contracts/connections/connections.js';
import type { Accounts } from './accounts/accounts.js';
import type { ConnectionCredentials } from './accounts/connection-credentials.js';
import type { ConnectionStore } from './accounts/connection-store.js';
import type { ConnectorSecrets } from './connector-secrets.js';
import { ConnectionError } from './errors.js';
import type { GoogleAdapter, VopraAdapter } from './outside-adapters.js';

/** Speaks to the services behind the accounts of some connectors. */
export interface Transport {
  serves(connectorId: string): boolean;
  /** Tests the sign-in of the account, and records what it has found. */
  check(id: string, signal?: AbortSignal): Promise<unknown>;
  /** Signs in with what the account has; for most the same as `check`. */
  signIn(id: string, signal?: AbortSignal): Promise<unknown>;
  /** `signIn` when an agent asks for the account. That the user has to do something first is no failure then. */
  connect?(id: string, signal?: AbortSignal): Promise<unknown>;
  /** Signs out, and forgets every secret of the account. */
  disconnect(id: string, expectedRevision: number): Promise<unknown>;
  /** Signs out, and replaces the secret. */
  saveSecret(id: string, expectedRevision: number, secret: string): Promise<unknown>;
  /** What can be called on the account. */
  tools(id: string): ConnectionToolsSchema;
  /** Only for who keeps something of accounts in a place of its own: the account was removed. */
  forget?(id: string): Promise<void>;
  /** Only for who keeps more of an account than its record. */
  configure?(request: ConnectionConfigureSchema): Promise<unknown>;
  /** The account was set up anew, or agents may not use it any more: ends what runs, and forgets what was read. */
  release?(id: string): void;
  /** `release` for all that one owner has begun: a run, or "local" for the user. */
  releaseOwner?(owner: string): void;
  /** Ends all that runs. */
  close?(): Promise<void>;
}

const refuse = (): never => {
  throw new ConnectionError('connector-unavailable');
};

/** Does nothing that a transport can do. Spread it where a transport lacks some of it. */
export const unavailable = {
  serves: () => true,
  check: async () => refuse(),
  signIn: async () => refuse(),
  disconnect: async () => refuse(),
  saveSecret: async () => refuse(),
  tools: refuse,
} satisfies Transport;

export interface TransportGround {
  /** The folder of the application's data. */
  readonly directory: string;
  readonly accounts: Accounts;
  readonly store: ConnectionStore;
  readonly secrets: ConnectorSecrets;
  readonly credentials: ConnectionCredentials;
  readonly google: GoogleAdapter | undefined;
  readonly vopra: VopraAdapter;
}
