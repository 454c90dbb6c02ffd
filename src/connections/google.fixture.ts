import type { ConnectorSchema } from '../contracts/connections/connector.js';
import type { ConnectionLoginSchema } from '../contracts/connections/sign-in.js';
import type { Accounts } from './accounts/accounts.js';
import type { GoogleAdapter, OutsideAdapters } from './outside-adapters.js';

const services = ['gmail.read', 'calendar.read', 'drive.read'];
export const googleConnector: ConnectorSchema = {
  id: 'google-workspace',
  pluginId: 'google-workspace',
  version: '1',
  label: 'Google Workspace',
  capabilities: services.map((id) => ({ id, label: id, requiredScopes: [id], access: 'read' as const })),
};

/** Signs accounts in when the test says so. */
export function fakeGoogle() {
  let accounts: Accounts | undefined;
  const logins = new Map<string, ConnectionLoginSchema>();
  const events: string[] = [];
  const time = new Date(0).toISOString();
  const statusOf = (id: string) => ({
    login: logins.get(id) ?? null,
    clientConfigured: true,
    secureStorageAvailable: true,
  });
  const revisionOf = (id: string) => accounts?.get(id).revision ?? 0;

  const adapter: GoogleAdapter = {
    signIns: {
      load: async () => void events.push('load'),
      dispose: async () => void events.push('dispose'),
      status: async (id) => statusOf(id),
      async start({ id }) {
        events.push(`start ${id}`);
        const login = {
          id,
          connectionId: id,
          state: 'waiting-user',
          code: 'none',
          startedAt: time,
          updatedAt: time,
        } as const;
        logins.set(id, login);
        return statusOf(id);
      },
      async cancel(id) {
        events.push(`cancel ${id}`);
        logins.delete(id);
        return statusOf(id);
      },
      disconnect: async (id, expectedRevision) => accounts?.authorization(id, expectedRevision, null),
      configure: async (request) => accounts?.configure(request),
      forget: async (id) => void events.push(`forget ${id}`),
    },
    reader: {
      close: async () => {},
      check: async (id) => void events.push(`check ${id}`),
      assert: () => {},
      async read({ id, action }) {
        const fetchedAt = new Date().toISOString();
        const value = { source: 'google', format: 'text', partial: false, nextPageToken: null } as const;
        return { ...value, content: `Mail of ${id}`, action, fetchedAt, revision: revisionOf(id) };
      },
    },
  };
  const outside: OutsideAdapters = {
    google: {
      connector: googleConnector,
      open(opened) {
        accounts = opened;
        return adapter;
      },
    },
  };
  return {
    outside,
    events,
    /** The user has signed in. */
    async signIn(id: string, scopes = services) {
      logins.delete(id);
      await accounts?.authorization(id, revisionOf(id), scopes, 'me@example.com');
    },
  };
}
