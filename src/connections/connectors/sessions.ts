import type { ConnectionSchema } from '../../contracts/connections/account.js';
import { eitherSignal } from '../../kernel/deadline.js';
import type { Accounts } from '../accounts/accounts.js';
import { ConnectionReadError } from '../errors.js';
import { watchAccess } from '../watch-access.js';

/** How a service is asked who is signed in. */
export interface SessionProbe {
  /** What the account may do once somebody is signed in. */
  readonly scope: string;
  /** A digest of the user at the service. Refuses with "needs-login" when there is none. */
  identify(id: string, signal?: AbortSignal): Promise<string>;
  /** Where the user signs in, when a program keeps the sign-in for itself. */
  readonly advice?: string;
}

/** Longer than all the calls of one read can take together. */
const READ_MS = 120_000;

/**
 * The sign-ins of connectors whose services are asked again and again who is there. Another user than the known one is
 * noted, voids every approval, and gets nothing of what was asked for.
 */
export class ConnectorSessions {
  readonly #closing = new AbortController();

  constructor(
    private readonly accounts: Accounts,
    private readonly probe: SessionProbe,
  ) {}

  requireEnabled(id: string): void {
    if (this.accounts.hindrance(id, {})) throw new ConnectionReadError('disabled');
  }

  /** The account, when it can be read. With a revision, only as it was then. */
  assert(id: string, revision?: number): ConnectionSchema {
    this.requireEnabled(id);
    const account = this.accounts.get(id);
    if (account.auth !== 'authorized') throw new ConnectionReadError('needs-login', this.probe.advice);
    if (revision !== undefined && revision !== account.revision) throw new ConnectionReadError('connection-changed');
    return account;
  }

  /** For all that only asks, which ends with the application. A change that is being made goes on. */
  untilClosed(caller: AbortSignal | undefined): AbortSignal {
    return eitherSignal(this.#closing.signal, caller);
  }

  async close(): Promise<void> {
    this.#closing.abort();
  }

  async signIn(id: string, caller?: AbortSignal): Promise<void> {
    const signal = this.untilClosed(caller);
    this.requireEnabled(id);
    const { revision } = this.accounts.get(id);
    const identity = await this.#identify(id, revision, signal);
    await this.accounts.reconcileSession(id, revision, identity, [this.probe.scope]);
  }

  /** Proves that the known user is still there. */
  async verify(id: string, revision: number, signal?: AbortSignal): Promise<void> {
    this.assert(id, revision);
    const identity = await this.#identify(id, revision, signal);
    if (identity === this.assert(id, revision).sessionIdentity) return;
    await this.accounts.reconcileSession(id, revision, identity, [this.probe.scope]);
    throw new ConnectionReadError('connection-changed');
  }

  /** Has the same user there before the work and behind it. It ends as soon as the account changes or is taken back. */
  async guard<Result>(
    { id, revision, signal: caller }: { id: string; revision: number; signal: AbortSignal | undefined },
    work: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    const check = () => void this.assert(id, revision);
    const { signal, stop } = watchAccess(check, { signal: this.untilClosed(caller), timeoutMs: READ_MS });
    try {
      await this.verify(id, revision, signal);
      const result = await work(signal);
      await this.verify(id, revision, signal);
      return result;
    } catch (error) {
      this.assert(id, revision); // says why the work was stopped, if that is the reason
      throw error;
    } finally {
      stop();
    }
  }

  async #identify(id: string, revision: number, signal: AbortSignal | undefined): Promise<string> {
    try {
      return await this.probe.identify(id, signal);
    } catch (error) {
      const isSignedOut = error instanceof ConnectionReadError && error.reason === 'needs-login';
      if (isSignedOut && !signal?.aborted) await this.accounts.reconcileSession(id, revision, null, []);
      throw error;
    }
  }
}
