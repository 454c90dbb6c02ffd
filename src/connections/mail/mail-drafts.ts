import { randomUUID } from 'node:crypto';
import type { MailDraftSchema, MailInput } from '../../contracts/connections/mail.js';
import { jsonBytes } from '../../contracts/request.js';
import type { MailAccount } from './mail-accounts.js';
import { MailError } from './mail-error.js';
import type { Submitted } from './server/smtp.thread.js';
import type { Submissions } from './submissions.js';

const LIFE_MS = 30 * 60_000;
const MAX_DRAFTS = 100;
const MAX_BYTES = 7_000;
const NOT_TAKEN =
  'Nothing was sent: the mail server could not be reached, or it refused the sign-in, the sender, all recipients or the message itself. Check them, then send the draft again.';

/** Messages that wait for the user's word, and what became of them. They end with the application. */
export class MailDrafts {
  readonly #drafts = new Map<string, MailDraftSchema>();

  constructor(
    private readonly now: () => number,
    private readonly submissions: Submissions,
  ) {}

  prepare({ id, revision, config }: MailAccount, { to, subject, text }: MailInput<'mail.prepare'>): MailDraftSchema {
    for (const [draftId, { expiresAt }] of this.#drafts) {
      if (Date.parse(expiresAt) < this.now()) this.#drafts.delete(draftId);
    }
    if (this.#drafts.size >= MAX_DRAFTS) throw new MailError('Too many mail drafts. Wait for drafts to expire.');
    if (!config.smtp) throw new MailError('SMTP is not configured.');
    const draft: MailDraftSchema = {
      draftId: randomUUID(),
      connectionId: id,
      revision,
      from: config.email,
      to,
      subject,
      text,
      expiresAt: new Date(this.now() + LIFE_MS).toISOString(),
      state: 'prepared',
      accepted: [],
      rejected: [],
    };
    // The answer about a draft must still fit when the server has taken it for everybody.
    if (jsonBytes({ ...draft, accepted: to }) > MAX_BYTES) {
      throw new MailError('Mail draft exceeds the 7000-byte limit. Shorten the message or recipient list.');
    }
    return this.#keep(draft);
  }

  latest(account: MailAccount): MailDraftSchema | undefined {
    return [...this.#drafts.values()].findLast((draft) => this.#isCurrent(draft, account));
  }

  /** The draft, if it can still be sent for the account as it is now and as the user has seen it. */
  sendable(draftId: string, account: MailAccount, reviewedRevision: number): MailDraftSchema {
    const draft = this.#drafts.get(draftId);
    const isReviewed = draft?.state === 'prepared' && draft.revision === reviewedRevision;
    if (isReviewed && this.#isCurrent(draft, account)) return draft;
    throw new MailError('Draft expired, changed or already submitted. Prepare and review a new draft.');
  }

  /** Sends the draft once: from the first byte on, it is never sent again. `send` gives nothing when there was none. */
  async submit(draft: MailDraftSchema, send: () => Promise<Submitted | undefined>): Promise<MailDraftSchema> {
    this.#keep({ ...draft, state: 'submitting' });
    let answer: Submitted | undefined;
    try {
      answer = await this.submissions.during(draft.connectionId, draft, send);
    } catch (error) {
      this.#keep({ ...draft, state: 'failed-or-unknown' });
      throw error;
    }
    if (answer) return this.#keep({ ...draft, ...answer, state: 'accepted' });
    this.#keep(draft);
    throw new MailError(NOT_TAKEN);
  }

  forget(connectionId: string): void {
    for (const draft of this.#drafts.values()) {
      if (draft.connectionId === connectionId) this.#drafts.delete(draft.draftId);
    }
  }

  #isCurrent({ connectionId, revision, expiresAt }: MailDraftSchema, account: MailAccount): boolean {
    return connectionId === account.id && revision === account.revision && Date.parse(expiresAt) > this.now();
  }

  #keep(draft: MailDraftSchema): MailDraftSchema {
    this.#drafts.set(draft.draftId, draft);
    return draft;
  }
}
