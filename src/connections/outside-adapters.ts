import type { z } from 'zod';
import type { ConnectionConfigureSchema } from '../contracts/connections/account.js';
import type { ConnectorSchema } from '../contracts/connections/connector.js';
import type { ConnectionReadSchema } from '../contracts/connections/reads.js';
import type { ConnectionLoginInputSchema, LoginStatusSchema } from '../contracts/connections/sign-in.js';
import type { vopra } from '../contracts/connections/vopra.js';
import type { ruravOtatus } from '../contracts/connections/vopra-status.js';
import { Refusal } from '../contracts/operation.js';
import type { Accounts } from './accounts/accounts.js';
import type { ConnectionCredentials } from './accounts/connection-credentials.js';

/** The vopra service, reached through its device tool. Without one, what needs it refuses. */
export interface VopraAdapter {
  /** Whether this computer has the tool. */
  available(): boolean;
  /** Answers an operation of the vopra group, or throws the `Refusal` that its contract names. */
  run<Id extends VopraOperation>(operation: Id, input: VopraInput<Id>, signal?: AbortSignal): Promise<VopraReply<Id>>;
  /** Who is signed in now. */
  status(signal?: AbortSignal): Promise<ruravOtatus>;
  /** Names the version of the tool. */
  inventoryVersion(signal?: AbortSignal): Promise<string>;
  readonly commands: CollectionCommands;
  /** Ends the commands of agents, and forgets what they have shown. */
  release(): void;
  /** Ends everything, and waits for it. */
  close(): Promise<void>;
}
export type VopraOperation = keyof typeof vopra;
export type VopraInput<Id extends VopraOperation> = z.output<(typeof vopra)[Id]['input']>;
export type VopraReply<Id extends VopraOperation> = z.input<(typeof vopra)[Id]['reply']>;

/** What collections start. It may write far more than the commands of agents, and ends only by itself or by the signal. */
export interface CollectionCommands {
  runForCollection(
    args: readonly string[],
    signal: AbortSignal,
  ): Promise<{ readonly status: string; readonly truncated: boolean; readonly stdout: string }>;
}

const withoutVopra = async () => {
  throw new Refusal('VOPRA_CLI_UNAVAILABLE');
};

/** Stands in without an adapter. */
export const noVopra: VopraAdapter = {
  available: () => false,
  run: withoutVopra,
  status: withoutVopra,
  inventoryVersion: withoutVopra,
  commands: { runForCollection: withoutVopra },
  release: () => {},
  close: async () => {},
};

/** Whole and unpaged, as a service has given it. */
export interface ReadValue {
  readonly content: string;
  readonly source: string;
  readonly format: 'json' | 'text';
  readonly action: string;
  readonly fetchedAt: string;
  /** The revision of the account with which the value was read. */
  readonly revision: number;
  readonly partial: boolean;
  readonly nextPageToken: string | null;
}

/** Signs accounts in through their provider's own pages, and keeps what they need for that. */
export interface GoogleSignIns {
  /** Goes on with the sign-ins that were under way. Fails when they cannot be read. */
  load(): Promise<void>;
  dispose(): Promise<void>;
  /** The latest attempt of the account, or the one that is named. */
  status(connectionId: string, loginId?: string): Promise<LoginStatusSchema>;
  /** Opens the browser. Its own failures are `ConnectionLoginError`s. */
  start(request: ConnectionLoginInputSchema): Promise<LoginStatusSchema>;
  cancel(connectionId: string, loginId: string): Promise<LoginStatusSchema>;
  disconnect(connectionId: string, expectedRevision: number): Promise<unknown>;
  configure(request: ConnectionConfigureSchema): Promise<unknown>;
  /** The account was removed: drops what is kept of it, and what may still arrive. */
  forget(connectionId: string): Promise<void>;
}

/** Reads accounts that it does not sign in. Refuses with a `ConnectionReadError`. */
export interface OutsideReader {
  /** Tests what can be read, and records it. */
  check(connectionId: string, signal?: AbortSignal): Promise<unknown>;
  /** Throws unless the account may still be read as it was at this revision. */
  assert(connectionId: string, action: string, revision: number): Promise<void> | void;
  read(request: ConnectionReadSchema, signal?: AbortSignal): Promise<ReadValue>;
  /** Ends all that it reads. */
  close(): Promise<void>;
}

export interface GoogleAdapter {
  readonly signIns: GoogleSignIns;
  readonly reader: OutsideReader;
}

/** What serves accounts from outside this application. A connector exists only together with its adapter. */
export interface OutsideAdapters {
  readonly vopra?: { readonly connector: ConnectorSchema; open(accounts: Accounts): VopraAdapter };
  readonly google?: {
    readonly connector: ConnectorSchema;
    open(accounts: Accounts, credentials: ConnectionCredentials): GoogleAdapter;
  };
}
