import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished, vi } from 'vitest';
import { type GoogleStandIn, startGoogle } from '../../../tests/kit/google.js';
import { TestSecretStorage } from '../../../tests/kit/secret-storage.js';
import { accountId } from '../accounts/accounts.fixture.js';
import { Accounts } from '../accounts/accounts.js';
import { ConnectionCredentials } from '../accounts/connection-credentials.js';
import { ConnectionStore } from '../accounts/connection-store.js';
import { findGoogleClient } from './client-file.js';
import { googleConnector } from './connector.js';
import { installedGoogle } from './installed-google.js';

export const id = accountId(1);
export const services = ['gmail.read', 'calendar.read', 'drive.read'] as const;

/** An account at a stand-in for Google. */
export async function openGoogleLab() {
  const google = await startGoogle();
  const directory = await mkdtemp(join(tmpdir(), 'google-'));
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(directory, { recursive: true });
  });
  vi.stubEnv('RURAVO_GOOGLE_API_URL', google.origin);
  vi.stubEnv('RURAVO_GOOGLE_CLIENT', await google.writeClient(join(directory, 'client.json')));
  const storage = new TestSecretStorage();
  const lab = await openOver({ google, directory, storage });
  await lab.accounts.create({ id, connectorId: googleConnector.id, label: 'Google account' });
  return lab;
}

interface Folder {
  readonly google: GoogleStandIn;
  readonly directory: string;
  readonly storage: TestSecretStorage;
}

/** What an application finds in the folder when it starts. */
export async function openOver({ google, directory, storage }: Folder) {
  const store = new ConnectionStore(join(directory, 'connections.json'), [googleConnector]);
  await store.load();
  const accounts = new Accounts(store);
  const credentials = new ConnectionCredentials(join(directory, 'credentials'), storage);
  const client = (await findGoogleClient(directory)) ?? null;
  const pages: string[] = [];
  const openWebPage = async (address: string) => void pages.push(address);
  const adapter = installedGoogle({ client, directory, openWebPage })?.open(accounts, credentials);
  if (!adapter) throw new Error('There is no adapter.');
  await adapter.signIns.load();
  let isKilled = false;
  onTestFinished(() => (isKilled ? undefined : adapter.signIns.dispose()));

  const revisionNow = () => accounts.get(id).revision;
  const start = (capabilities: readonly (typeof services)[number][] = services) =>
    adapter.signIns.start({ id, expectedRevision: revisionNow(), capabilities: [...capabilities] });
  const ended = () =>
    vi.waitFor(async () => {
      const { login } = await adapter.signIns.status(id);
      if (!login || ['starting', 'waiting-user', 'exchanging', 'committing'].includes(login.state)) {
        throw new Error(`The sign-in is ${login?.state}.`);
      }
      return login;
    });
  return {
    ...{ google, directory, storage, accounts, credentials, pages, start, ended, revisionNow, ...adapter },
    /** The application dies when it has changed its secrets and accounts so often. Tells how often it has tried. */
    killAfter(count: number): () => number {
      let changes = 0;
      const mortal = <Target extends object>(target: Target, name: keyof Target & string) => {
        const work = (target[name] as (...input: unknown[]) => Promise<unknown>).bind(target);
        const change = (...input: unknown[]) => {
          isKilled = changes++ >= count;
          return isKilled ? new Promise(() => {}) : work(...input);
        };
        Object.assign(target, { [name]: change });
      };
      mortal(credentials, 'put');
      mortal(credentials, 'remove');
      mortal(accounts, 'authorization');
      return () => changes;
    },
    /** The user signs in, as they like. */
    async signIn(
      how?: Parameters<GoogleStandIn['consent']>[1],
      capabilities = services as Parameters<typeof start>[0],
    ) {
      await start(capabilities);
      await google.consent(pages.at(-1) ?? '', how);
      return ended();
    },
  };
}
