import { isDeepStrictEqual } from 'node:util';
import { z } from 'zod';
import {
  ConnectionConfigureSchema,
  ConnectionCreateSchema,
  type ConnectionSchema,
  connectionSummarySchema,
} from '../../contracts/connections/account.js';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import {
  CapabilityEvidenceSchema,
  type CapabilityStatusSchema,
  type ConnectorSchema,
} from '../../contracts/connections/connector.js';
import { ConnectionError } from '../errors.js';
import { type AccountChange, authorized, configured, reconciled } from './account-changes.js';
import { withAccount, withoutDisconnected, withoutUnused } from './account-list.js';
import { connectionStatus } from './capability-status.js';
import type { ConnectionStore } from './connection-store.js';
import { approved, checkedAccount, grantedCapabilities } from './grants.js';
import { isPluginEnabled } from './plugins.js';

const EvidenceSchema = z.array(CapabilityEvidenceSchema).max(50);

/** An account with what can be done with it now. */
export interface InspectedConnection extends ConnectionSchema {
  readonly connectorAvailable: boolean;
  readonly pluginEnabled: boolean;
  readonly capabilities: readonly CapabilityStatusSchema[];
}

/** Why an account cannot be used. */
export type Hindrance = 'connection-changed' | 'disabled' | 'forbidden';

/**
 * The user's accounts at outside services, without their data and their secrets. Whoever changes one names the revision that
 * they saw, and the change fails when there has been another one since.
 */
export class Accounts {
  constructor(private readonly store: ConnectionStore) {}

  list(): readonly ConnectionSchema[] {
    return this.store.state.connections;
  }

  connectors(): readonly ConnectorSchema[] {
    return this.store.connectors();
  }

  get(id: string): ConnectionSchema {
    const account = this.store.state.connections.find((candidate) => candidate.id === id);
    if (!account) throw new ConnectionError('not-found');
    return account;
  }

  inspect(id: string): InspectedConnection {
    const account = this.get(id);
    const connector = this.store.connector(account.connectorId);
    const pluginEnabled = this.#isPluginEnabled(connector);
    const seen = { ...account, enabled: account.enabled && pluginEnabled };
    return {
      ...account,
      connectorAvailable: connector !== undefined,
      pluginEnabled,
      capabilities: connector ? connectionStatus(seen, connector, this.store.now()) : [],
    };
  }

  /**
   * What stands in the way of using the account, the first reason only. The capability must be approved for all agents. It
   * is asked many times while a service works, and copies nothing.
   */
  hindrance(id: string, { revision, capability }: { revision?: number; capability?: string }): Hindrance | undefined {
    const account = this.get(id);
    const connector = this.store.connector(account.connectorId);
    if (revision !== undefined && revision !== account.revision) return 'connection-changed';
    if (!account.enabled || !this.#isPluginEnabled(connector)) return 'disabled';
    const isGranted = capability === undefined || grantedCapabilities(account, connector).includes(capability);
    return isGranted ? undefined : 'forbidden';
  }

  guidedTasks(agentId: string): readonly string[] {
    return this.store.state.setups.flatMap((guide) => (guide.agentId === agentId ? guide.task : []));
  }

  /** What the user lets all agents use. */
  applicationBindings(): ConnectionBindingsSchema {
    return this.store.state.connections.flatMap((account) => {
      const connector = this.store.connector(account.connectorId);
      const capabilities = this.#isPluginEnabled(connector) ? grantedCapabilities(account, connector) : [];
      return capabilities.length > 0 ? [{ connectionId: account.id, capabilities }] : [];
    });
  }

  /** Whether the account is one of a connector that the user has described. */
  isUsersOwn(id: string): boolean {
    const { connectorId } = this.get(id);
    return this.store.state.drafts.some(({ definition, archived }) => definition.id === connectorId && !archived);
  }

  /** Whether the account was removed: its id is not used again. */
  wasRemoved(id: string): boolean {
    return this.store.state.removedConnectionIds.includes(id);
  }

  /** The same request again gives the account that is there. */
  async create(input: z.input<typeof ConnectionCreateSchema>): Promise<ConnectionSchema> {
    const request = ConnectionCreateSchema.parse(input);
    await this.store.change((state) =>
      withAccount(state, request, this.store.connector(request.connectorId), this.store.timestamp()),
    );
    return this.get(request.id);
  }

  async configure(input: z.input<typeof ConnectionConfigureSchema>): Promise<ConnectionSchema> {
    const { id, expectedRevision, ...request } = ConnectionConfigureSchema.parse(input);
    return this.#edit(id, expectedRevision, (account, connector) => configured(account, connector, request));
  }

  /** Notes for which agent the user is asked to connect the account; null when that has been dealt with. */
  async requestConnect(
    id: string,
    revision: number,
    request: ConnectionSchema['connectRequest'],
  ): Promise<ConnectionSchema> {
    const account = this.#unchanged(id, revision);
    const connectRequest = request ?? null;
    if (isDeepStrictEqual(account.connectRequest ?? null, connectRequest)) return account;
    return this.#edit(id, revision, (_account, connector) => {
      const offered = connector?.capabilities.map((capability) => capability.id) ?? [];
      if (connectRequest?.capabilities.some((capability) => !offered.includes(capability)) ?? false) {
        throw new ConnectionError('invalid-configuration');
      }
      return { connectRequest };
    });
  }

  /**
   * What a service says of the session: `identity` is a digest of who is signed in, and without scopes nobody is. Another
   * session than the known one voids every approval.
   */
  async reconcileSession(
    id: string,
    revision: number,
    identity: string | null,
    scopes: readonly string[],
  ): Promise<ConnectionSchema> {
    const account = this.#unchanged(id, revision);
    if (!reconciled(account, identity, scopes)) return account;
    return this.#edit(id, revision, (current) => reconciled(current, identity, scopes) ?? {});
  }

  /**
   * A new sign-in, or none any more when the scopes are null. Every approval and check so far is void. The digest of who has
   * signed in stays with an account that is signed out.
   */
  async authorization(
    id: string,
    revision: number,
    scopes: readonly string[] | null,
    accountEmail?: string,
    identity?: string,
  ): Promise<ConnectionSchema> {
    return this.#edit(id, revision, (account) => authorized(account, scopes, accountEmail, identity));
  }

  /** Keeps what a check has found. That is no change of the account, so its revision stays. */
  async checked(
    id: string,
    revision: number,
    evidence: readonly CapabilityEvidenceSchema[],
  ): Promise<ConnectionSchema> {
    const found = EvidenceSchema.parse(evidence);
    const note = (account: ConnectionSchema, connector: ConnectorSchema | undefined) =>
      checkedAccount(account, connector, found, this.store.now());
    return this.#edit(id, revision, note, { advances: false });
  }

  async approveApplication(id: string, revision: number, capabilities: readonly string[]): Promise<ConnectionSchema> {
    return this.#edit(id, revision, (account, connector) => {
      if (!this.#isPluginEnabled(connector)) throw new ConnectionError('invalid-configuration');
      return approved(account, connector, capabilities, this.store.timestamp());
    });
  }

  async revokeApplication(id: string, revision: number): Promise<ConnectionSchema> {
    return this.#edit(id, revision, () => ({ applicationAccessManaged: true, applicationGrant: null }));
  }

  /** Removes an account that nobody has ever signed in. */
  async removeUnused(id: string, revision: number): Promise<{ id: string; removed: true }> {
    await this.store.change((state) => withoutUnused(state, id, revision));
    return { id, removed: true };
  }

  /** Removes a disconnected account for good. */
  async removeDisconnected(id: string, revision: number): Promise<{ id: string; removed: true }> {
    await this.store.change((state) => withoutDisconnected(state, id, revision, this.store.timestamp()));
    return { id, removed: true };
  }

  /** Answers a caller that comes too late at once; `#edit` compares again when its turn has come. */
  #unchanged(id: string, revision: number): ConnectionSchema {
    const account = this.get(id);
    if (account.revision !== revision) throw new ConnectionError('conflict');
    return account;
  }

  async #edit(
    id: string,
    revision: number,
    update: (account: ConnectionSchema, connector: ConnectorSchema | undefined) => AccountChange,
    { advances = true } = {},
  ): Promise<ConnectionSchema> {
    const { connections } = await this.store.change(({ connections }) => {
      const account = connections.find((candidate) => candidate.id === id);
      if (!account) throw new ConnectionError('not-found');
      if (account.revision !== revision) throw new ConnectionError('conflict');
      const next = {
        ...account,
        ...update(account, this.store.connector(account.connectorId)),
        revision: account.revision + (advances ? 1 : 0),
        updatedAt: this.store.timestamp(),
      };
      return { connections: connections.map((candidate) => (candidate === account ? next : candidate)) };
    });
    const edited = connections.find((candidate) => candidate.id === id);
    if (!edited) throw new ConnectionError('not-found');
    return edited;
  }

  #isPluginEnabled(connector: ConnectorSchema | undefined): boolean {
    return connector !== undefined && isPluginEnabled(this.store.state, connector.pluginId);
  }
}

/** No other form of an account leaves the host. */
export const summaryOf = (account: ConnectionSchema): connectionSummarySchema => connectionSummarySchema.parse(account);
