import { FakeHost, refusal } from '../../shared/bridge.fixture.js';
import type { Data } from '../../shared/operations.js';
import type { Account } from '../../shared/read-accounts.js';
import type { AccountAccess, Integration } from './saved-accounts.js';

const numbered = (place: number) => `${place}`.padStart(8, '0');

/** A host with saved accounts, which a test changes while the page runs. */
export class ConnectionsHost extends FakeHost {
  accounts: Account[] = [];
  /** Accounts whose access was allowed. */
  readonly allowed = new Set<string>();
  capabilities: Capability[] = [capability('mail.read', 'Read mail through IMAP')];
  readonly integrations: Integration[] = [
    integration('standard-mail'),
    integration('sql-databases', ['sql-postgresql', 'sql-sqlite', 'sql-mssql']),
  ];

  constructor() {
    super();
    Object.assign(this.answers, {
      'connections.list': ({ cursor = '0' }) => {
        const next = Number(cursor) + 10;
        const nextCursor = next < this.accounts.length ? `${next}` : null;
        return { connections: this.accounts.slice(Number(cursor), next), nextCursor };
      },
      'plugins.list': () => ({ plugins: this.integrations }),
      'connections.access.status': ({ id }) => accessOf(this.account(id), this.allowed.has(id)),
      'connections.inspect': ({ id }) => ({
        connection: this.account(id),
        section: 'capabilities',
        capabilities: this.capabilities,
        nextCursor: null,
      }),
      'connections.access.approve': ({ id, expectedRevision }) => this.#change(id, expectedRevision, true),
      'connections.access.revoke': ({ id, expectedRevision }) => this.#change(id, expectedRevision, false),
      'connections.creation.list': () => ({ creations: [], nextCursor: null }),
    } satisfies FakeHost['answers']);
  }

  /** One more account, of a mailbox unless it says otherwise. */
  add(about: Partial<Account> = {}): Account {
    const account: Account = {
      id: `${numbered(this.accounts.length + 1)}-0000-4000-8000-000000000000`,
      connectorId: 'standard-mail',
      label: `Account ${this.accounts.length + 1}`,
      revision: 1,
      enabled: true,
      auth: 'authorized',
      authorizationGeneration: 1,
      updatedAt: '2026-05-14T08:00:00.000Z',
      ...about,
    };
    this.accounts.push(account);
    return account;
  }

  account(id: string): Account {
    const account = this.accounts.find((each) => each.id === id);
    if (!account) throw new Error('No such account');
    return account;
  }

  #change(id: string, expectedRevision: number, isAllowed: boolean) {
    const account = this.account(id);
    if (account.revision !== expectedRevision) return refusal('CONNECTION_CONFLICT', 'connections.access.approve');
    if (isAllowed) this.allowed.add(id);
    else this.allowed.delete(id);
    account.revision++;
    return account;
  }
}

type Capability = NonNullable<Data<'connections.inspect'>['capabilities']>[number];

export const capability = (capabilityId: string, label: string, missingScopes: string[] = []): Capability => ({
  capabilityId,
  label,
  missingScopes,
  status: missingScopes.length > 0 ? 'missing-scope' : 'unknown',
  nextAction: 'check',
  evidence: null,
});

export const integration = (id: string, connectors = [id], source: Integration['source'] = 'bundled'): Integration => ({
  id,
  connectors,
  source,
  enabled: true,
  revision: 1,
});

export function accessOf(account: Account, isAllowed: boolean): AccountAccess {
  const { id, revision, enabled, auth, authorizationGeneration } = account;
  const authenticated = auth === 'authorized';
  const capabilities = ['mail.read'];
  return {
    id,
    revision,
    notice: 'Only you can change this.',
    active: isAllowed && enabled && authenticated,
    grant: isAllowed
      ? {
          id,
          scope: 'all-agents-and-profiles',
          approvedAt: account.updatedAt,
          authorizationGeneration,
          capabilities,
        }
      : null,
    authenticated,
    approved: isAllowed,
    ready: isAllowed && authenticated && enabled,
    enabled,
    pluginEnabled: true,
    capabilities,
    missingPermissions: [],
    missingApproval: isAllowed ? [] : capabilities,
    nextAction: isAllowed ? 'none' : 'approve',
    guidance: '',
  };
}
