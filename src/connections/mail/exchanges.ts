import { eitherSignal } from '../../kernel/deadline.js';
import { Patience } from '../patience.js';
import { watchAccess } from '../watch-access.js';
import type { MailAccess, MailAccount, MailAccounts } from './mail-accounts.js';
import { explained, MailError } from './mail-error.js';
import { LIMIT_MS } from './server/in-thread.js';

const FAILED =
  'Mail operation failed. Check server, TLS certificate, credentials and access; no provider details or passwords are exposed.';

interface Stopping {
  readonly signal: AbortSignal;
}

/** What goes on with the mail servers. An account does one thing at a time. */
export class Exchanges {
  readonly #running = new Map<string, Promise<unknown>>();
  readonly #closing = new AbortController();

  constructor(
    private readonly accounts: Pick<MailAccounts, 'usable'>,
    private readonly patienceMs?: number,
  ) {}

  /** Does the account's only work until it has ended. What fails without words of ours is told as `failed`. */
  async alone<Answer>(id: string, work: () => Promise<Answer>, failed = FAILED): Promise<Answer> {
    if (this.#running.has(id)) {
      throw new MailError('Another mail operation is running for this account. Try again when it finishes.');
    }
    const running = Promise.resolve().then(work);
    this.#running.set(id, running);
    try {
      return await running;
    } catch (error) {
      throw explained(error, failed);
    } finally {
      this.#running.delete(id);
    }
  }

  /** What asks no server waits for nobody, and nobody is refused because of it. */
  async beside<Answer>(work: () => Promise<Answer>): Promise<Answer> {
    try {
      return await work();
    } catch (error) {
      throw explained(error, FAILED);
    }
  }

  /** Like `alone`, for what several agents may do at once: it waits for its turn first. */
  async inTurn<Answer>(id: string, work: () => Promise<Answer>, signal?: AbortSignal): Promise<Answer> {
    const patience = new Patience({ signal: eitherSignal(this.#closing.signal, signal), timeoutMs: this.patienceMs });
    for (let running = this.#running.get(id); running && !patience.isOver; running = this.#running.get(id)) {
      await patience.forOneOf([running]);
    }
    patience.release();
    return this.alone(id, work);
  }

  /** Ends the work after its time, and as soon as the account may no longer be used for it. */
  async guard<Answer>(
    { id, revision }: MailAccount,
    access: MailAccess,
    work: (stopping: Stopping) => Promise<Answer>,
    signal?: AbortSignal,
  ): Promise<Answer> {
    const check = () => this.accounts.usable(id, { ...access, revision });
    check();
    const { signal: stopping, stop } = watchAccess(check, { signal, timeoutMs: LIMIT_MS });
    try {
      return await work({ signal: stopping });
    } finally {
      stop();
    }
  }

  /** `guard` for a question, whose answer counts only while somebody waits for it who may have it. */
  async ask<Answer>(
    account: MailAccount,
    access: MailAccess,
    question: (stopping: Stopping) => Promise<Answer>,
    caller?: AbortSignal,
  ): Promise<Answer> {
    const signal = eitherSignal(this.#closing.signal, caller);
    const requireCaller = () => {
      if (signal.aborted) throw new MailError('Mail request cancelled.');
    };
    requireCaller();
    const answer = await this.guard(account, access, question, signal);
    requireCaller();
    this.accounts.usable(account.id, { ...access, revision: account.revision });
    return answer;
  }

  /** Questions end at once. What is being sent goes out, as far as the application still has the time. */
  async close(): Promise<void> {
    this.#closing.abort();
    await Promise.allSettled(this.#running.values());
  }
}
