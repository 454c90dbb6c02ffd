import type { ConnectionConfigureSchema } from '../../contracts/connections/account.js';
import type { ConnectionLoginInputSchema, ConnectionLoginSchema } from '../../contracts/connections/sign-in.js';
import { isDiskRefusal } from '../../kernel/errors.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { CredentialStorageError } from '../accounts/connection-credentials.js';
import { ConnectionError, ConnectionLoginError } from '../errors.js';
import type { GoogleSignIns } from '../outside-adapters.js';
import type { AccountSessions } from './account-sessions.js';
import { type AuthorizationGround, authorize } from './authorize.js';
import type { GoogleClient } from './client-file.js';
import { googleConnector, scopesOf } from './connector.js';
import { NoBrowser, SignInEnd } from './sign-in-end.js';
import type { SignInRecords } from './sign-in-records.js';

const NO_BROWSER =
  'No web browser could be opened. Choose a default browser in the settings of this computer, then sign in again.';

export interface SignInGround extends AuthorizationGround {
  readonly records: SignInRecords;
  readonly sessions: AccountSessions;
  readonly client: GoogleClient | null;
}

interface Attempt {
  readonly loginId: string;
  readonly ending: AbortController;
  readonly ended: Promise<void>;
}

interface Run {
  readonly login: ConnectionLoginSchema;
  readonly client: GoogleClient;
  readonly scopes: readonly string[];
  readonly signal: AbortSignal;
  readonly onOpened: () => void;
}

/**
 * Signs accounts in. The tokens of an attempt lie under its own id until the account has them: whatever ends the application
 * in between, the next start finds a whole sign-in or none.
 */
export class GoogleSignInStore implements GoogleSignIns {
  readonly #running = new Map<string, Attempt>();
  readonly #starts = new KeyedQueue();

  constructor(private readonly ground: SignInGround) {}

  async load(): Promise<void> {
    const { accounts, credentials, records } = this.ground;
    for (const login of await records.unfinished()) await this.#recover(login);
    for (const { id, connectorId, auth } of accounts.list()) {
      if (connectorId !== googleConnector.id || auth === 'authorized') continue;
      await credentials.remove(id).catch((error) => console.error('An old sign-in at Google was not deleted:', error));
    }
  }

  async dispose(): Promise<void> {
    await Promise.all([...this.#running.keys()].map((id) => this.#end(id, new SignInEnd('paused', 'none'))));
  }

  async status(connectionId: string, loginId?: string) {
    const { client, credentials, records } = this.ground;
    return {
      login: await records.find(connectionId, loginId),
      clientConfigured: client !== null,
      secureStorageAvailable: await credentials.available(),
    };
  }

  /** An attempt that is under way goes on: a second one would only ask the user twice. */
  async start(request: ConnectionLoginInputSchema) {
    const { id } = request;
    await this.#starts.run(id, async () => {
      this.#require(request);
      if (!this.#running.has(id)) await this.#begin(request);
    });
    return this.status(id);
  }

  async cancel(connectionId: string, loginId: string) {
    if (this.#running.get(connectionId)?.loginId === loginId) {
      await this.#end(connectionId, new SignInEnd('cancelled', 'cancelled'));
    }
    return this.status(connectionId, loginId);
  }

  /** The permission at Google stays: taking it back would end every sign-in of the person with this client. */
  async disconnect(id: string, expectedRevision: number): Promise<void> {
    const { accounts, credentials } = this.ground;
    if (accounts.get(id).revision !== expectedRevision) throw new ConnectionError('conflict');
    await this.#end(id, new SignInEnd('failed', 'connection-changed'));
    await accounts.authorization(id, expectedRevision, null);
    await credentials.remove(id);
  }

  async configure(request: ConnectionConfigureSchema): Promise<void> {
    await this.ground.accounts.configure(request);
  }

  async forget(connectionId: string): Promise<void> {
    await this.#end(connectionId, new SignInEnd('failed', 'connection-changed'));
    await this.ground.credentials.remove(connectionId);
    await this.ground.records.forget(connectionId);
  }

  #require({ id, expectedRevision }: ConnectionLoginInputSchema): void {
    const { revision, connectorId, enabled, pluginEnabled } = this.ground.accounts.inspect(id);
    if (connectorId !== googleConnector.id) throw new ConnectionError('connector-unavailable');
    if (revision !== expectedRevision) throw new ConnectionError('conflict');
    if (!enabled || !pluginEnabled) throw new ConnectionLoginError('disabled');
  }

  /** Resolves when the browser shows the page, or when the attempt has ended before. Rejects when there is no browser. */
  async #begin({ id, capabilities }: ConnectionLoginInputSchema): Promise<void> {
    const { client, records } = this.ground;
    const { login: last, secureStorageAvailable } = await this.status(id);
    if (!client) throw new ConnectionLoginError('client-not-configured');
    if (!secureStorageAvailable) throw new ConnectionLoginError('secure-storage-unavailable');
    if (last?.state === 'recovery-required') throw new ConnectionLoginError('recovery-required');

    const login = await records.begin(id); // before the browser opens, so that a killed application knows of it
    const ending = new AbortController();
    await new Promise<void>((onOpened, onRefused) => {
      const run = this.#run({ login, client, scopes: scopesOf(capabilities), signal: ending.signal, onOpened });
      const ended = run.then((end) => {
        this.#running.delete(id);
        if (end instanceof NoBrowser) onRefused(new ConnectionLoginError(NO_BROWSER));
        else onOpened();
      });
      this.#running.set(id, { loginId: login.id, ending, ended });
    });
  }

  async #end(connectionId: string, how: SignInEnd): Promise<void> {
    const attempt = this.#running.get(connectionId);
    attempt?.ending.abort(how);
    await attempt?.ended;
  }

  /** Never fails: how it went is on record. Gives the end of an attempt that came to nothing. */
  async #run({ login, client, scopes, signal, onOpened }: Run): Promise<SignInEnd | undefined> {
    const { credentials, records } = this.ground;
    const { connectionId } = login;
    try {
      const credential = await authorize(this.ground, {
        connectionId,
        client,
        scopes,
        signal,
        onOpened: async () => {
          await records.move(login, 'waiting-user');
          onOpened();
        },
        onAgreed: () => records.move(login, 'exchanging'),
      });
      await credentials.put(login.id, credential);
      await records.move(login, 'committing');
      signal.throwIfAborted();
      await this.ground.sessions.begin(connectionId, credential);
      await this.#close(login, 'succeeded');
      return undefined;
    } catch (error) {
      const end = endOf(signal.aborted ? signal.reason : error);
      await this.#close(login, end.state, end.code).catch((cause) =>
        console.error('The end of a sign-in was not kept:', cause),
      );
      return end;
    }
  }

  /** Deletes what the attempt has left. If that fails, no other one may begin before the next start has done it. */
  async #close(
    login: ConnectionLoginSchema,
    state: ConnectionLoginSchema['state'],
    code: ConnectionLoginSchema['code'] = 'none',
  ): Promise<void> {
    const { credentials, records } = this.ground;
    try {
      await credentials.remove(login.id);
    } catch (error) {
      console.error('A sign-in at Google was not tidied up:', error);
      return records.move(login, 'recovery-required', 'restart-required');
    }
    await records.move(login, state, code);
  }

  /** Brings to its end what was interrupted while the account got its tokens, and drops everything earlier. */
  async #recover(login: ConnectionLoginSchema): Promise<void> {
    const { accounts, credentials } = this.ground;
    const { connectionId, state } = login;
    if (state !== 'committing') return this.#close(login, 'paused');
    try {
      const credential = await credentials.get(login.id);
      if (credential) await this.ground.sessions.begin(connectionId, credential);
      const isSignedIn = accounts.get(connectionId).auth === 'authorized';
      await this.#close(login, isSignedIn ? 'succeeded' : 'paused');
    } catch {
      await this.#close(login, 'paused');
    }
  }
}

function endOf(error: unknown): SignInEnd {
  if (error instanceof SignInEnd) return error;
  if (error instanceof DOMException && error.name === 'TimeoutError') return new SignInEnd('failed', 'timeout');
  if (error instanceof CredentialStorageError || isDiskRefusal(error)) return new SignInEnd('failed', 'storage-failed');
  if (error instanceof ConnectionError) return new SignInEnd('failed', 'connection-changed');
  console.error('A sign-in at Google has failed:', error);
  return new SignInEnd('failed', 'authorization-failed');
}
