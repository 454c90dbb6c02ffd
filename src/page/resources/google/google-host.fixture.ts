import type { LoginStatusSchema } from '../../../contracts/connections/sign-in.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ConnectionsHost, integration } from '../connections/connections-host.fixture.js';
import type { CapabilityStatus } from './connection-status.js';
import type { GoogleConnection } from './google-account-state.js';
import { googleServices, serviceNames } from './google-services.js';

const time = '2026-05-14T08:00:00.000Z';

/** A host with one account at Google, at which the test plays the user's browser. */
export class GoogleHost extends ConnectionsHost {
  status: LoginStatusSchema = { login: null, clientConfigured: true, secureStorageAvailable: true };
  checked = false;
  readonly google: GoogleConnection = this.add({
    connectorId: 'google-workspace',
    label: 'Google account',
    auth: 'needs-login',
    authorizationGeneration: 0,
  });

  constructor() {
    super();
    this.integrations.push(integration('google-workspace'));
    const { google: account } = this;
    const change = (patch: Partial<GoogleConnection>) =>
      Object.assign(account, patch, { revision: account.revision + 1 });
    Object.assign(this.answers, {
      'connections.login.status': () => this.status,
      'connections.login': () => this.move('waiting-user'),
      'connections.login.cancel': () => this.move('cancelled', 'cancelled'),
      'connections.inspect': () => ({
        connection: account,
        section: 'capabilities',
        capabilities: this.#services(),
        nextCursor: null,
      }),
      'connections.check': () => {
        this.checked = true;
        return { connection: account, capabilities: this.#services() };
      },
      'connections.configure': ({ expectedRevision, label = account.label, enabled = account.enabled }) =>
        expectedRevision === account.revision
          ? change({ label, enabled })
          : refusal('CONNECTION_CONFLICT', 'connections.configure'),
      'connections.disconnect': () => change({ auth: 'needs-login' }),
      'connections.setup.list': () => ({ setups: [], nextCursor: null }),
    } satisfies GoogleHost['answers']);
  }

  /** The sign-in has come to this. */
  move(
    state: NonNullable<LoginStatusSchema['login']>['state'],
    code: 'none' | 'cancelled' = 'none',
  ): LoginStatusSchema {
    const id = '00000000-0000-4000-8000-0000000000aa';
    const login = { id, connectionId: this.google.id, state, code, startedAt: time, updatedAt: time };
    this.status = { ...this.status, login };
    if (state === 'succeeded') {
      const { revision } = this.google;
      const signedIn = { auth: 'authorized', accountEmail: 'ana@north.example', authorizationGeneration: 1 } as const;
      Object.assign(this.google, signedIn, { revision: revision + 1 });
    }
    return this.status;
  }

  #services(): CapabilityStatus[] {
    const isSignedIn = this.google.auth === 'authorized';
    const known = this.checked && isSignedIn;
    return googleServices.map((capabilityId) => ({
      capabilityId,
      label: `Read ${serviceNames[capabilityId]}`,
      missingScopes: isSignedIn ? [] : [capabilityId],
      status: known ? 'available' : isSignedIn ? 'unknown' : 'needs-login',
      nextAction: known ? 'none' : isSignedIn ? 'check' : 'sign-in',
      evidence: known
        ? {
            capabilityId,
            status: 'available',
            code: 'verified',
            checkedAt: time,
            expiresAt: '2026-05-14T08:05:00.000Z',
          }
        : null,
    }));
  }
}
