import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { ConnectorSchema } from '../../contracts/connections/connector.js';
import { databaseConnectors } from '../../contracts/connections/database.js';
import { mailConnector } from '../../contracts/connections/mail.js';
import { Accounts } from './accounts.js';
import { ConnectionStore } from './connection-store.js';

export const accountId = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
export const start = Date.parse('2027-01-01T10:00:00.000Z');

export interface AccountsLab {
  readonly path: string;
  readonly store: ConnectionStore;
  readonly accounts: Accounts;
  /** Moves the clock on. */
  readonly wait: (ms: number) => void;
}

/** Accounts in a folder of their own. `stored` is what their file holds before they are opened. */
export async function openAccounts({
  stored,
  connectors = [...databaseConnectors, mailConnector],
}: {
  stored?: unknown;
  connectors?: readonly ConnectorSchema[];
} = {}): Promise<AccountsLab> {
  const folder = await mkdtemp(join(tmpdir(), 'accounts-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const path = join(folder, 'connections.json');
  if (stored !== undefined) await writeFile(path, typeof stored === 'string' ? stored : JSON.stringify(stored));
  let now = start;
  const store = new ConnectionStore(path, connectors, () => now);
  await store.load();
  const wait = (ms: number) => {
    now += ms;
  };
  return { path, store, accounts: new Accounts(store), wait };
}

/** An account that is signed in and approved for all agents. */
export async function signedIn(
  { accounts }: AccountsLab,
  { id = accountId(1), connectorId = 'standard-mail', scopes = ['mail.read', 'mail.send'] } = {},
) {
  const { revision } = await accounts.create({ id, connectorId, label: 'Work' });
  const authorized = await accounts.reconcileSession(id, revision, 'a'.repeat(64), scopes);
  return accounts.approveApplication(id, authorized.revision, scopes);
}
