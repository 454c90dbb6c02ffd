import { Refusal } from '../../contracts/operation.js';
import { FetchError } from '../../kernel/fetch.js';
import {
  type ConnectionCredentialSchema,
  type ConnectionCredentials,
  CredentialStorageError,
} from '../accounts/connection-credentials.js';
import { ConnectionReadError } from '../errors.js';
import type { AccountSessions } from './account-sessions.js';
import type { GoogleClient } from './client-file.js';
import { renewedTokens, TokenError } from './token-server.js';

/** A token must outlive the request that it is sent with. */
const MARGIN_MS = 60_000;

const SIGN_IN_AGAIN =
  'needs-login: The sign-in at Google has ended. The user has to sign in again: ask for it with connections.connect.';
export const needsLogin = () => new ConnectionReadError('needs-login', SIGN_IN_AGAIN);

export interface TokenGround {
  readonly credentials: ConnectionCredentials;
  readonly client: GoogleClient | null;
  readonly sessions: AccountSessions;
}

/** Gives each account the token that its requests need, and renews it when its time is up. */
export class AccessTokens {
  constructor(private readonly ground: TokenGround) {}

  /** `refused` is a token that Google has just turned down. Whoever asks next gets the one that came in its place. */
  async get(connectionId: string, signal?: AbortSignal, refused?: string): Promise<string> {
    const renew = async (current: ConnectionCredentialSchema | null) => {
      if (signal?.aborted) throw new ConnectionReadError('cancelled');
      const isGood = current && current.accessToken !== refused && current.expiresAt > Date.now() + MARGIN_MS;
      return isGood ? current : this.#renewed(connectionId, current, signal);
    };
    const credential = await this.ground.credentials.use(connectionId, renew).catch(async (error) => {
      if (!(error instanceof CredentialStorageError)) throw error;
      if (error.code !== 'credential-unreadable') {
        throw new Refusal('CONNECTION_STORAGE_FAILED', 'The secure storage of this computer cannot be used.');
      }
      await this.ground.sessions.end(connectionId); // the data folder comes from another computer, or the file is damaged
      return null;
    });
    if (!credential) throw needsLogin();
    return credential.accessToken;
  }

  /** Null when there is no sign-in any more. */
  async #renewed(
    connectionId: string,
    current: ConnectionCredentialSchema | null,
    signal: AbortSignal | undefined,
  ): Promise<ConnectionCredentialSchema | null> {
    const { client, sessions } = this.ground;
    if (!client) throw new ConnectionReadError('client-not-configured');
    try {
      // Google renews tokens for the client alone that it gave them to.
      if (current?.clientId === client.id) {
        const tokens = await renewedTokens(client, current.refreshToken, signal);
        const { accessToken, expiresAt, refreshToken = current.refreshToken, scopes = current.scopes } = tokens;
        return { ...current, accessToken, expiresAt, refreshToken, scopes };
      }
    } catch (error) {
      if (error instanceof FetchError && error.code === 'aborted') throw new ConnectionReadError('cancelled');
      const isWithdrawn = error instanceof TokenError && error.code === 'withdrawn';
      if (!isWithdrawn) throw new ConnectionReadError('unreachable');
    }
    await sessions.end(connectionId);
    return null;
  }
}
