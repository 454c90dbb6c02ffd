import { join } from 'node:path';
import type { ConnectionToolsSchema } from '../../contracts/connections/connections.js';
import {
  type MailDraftSchema,
  type MailFoldersSchema,
  type MailInput,
  type MailMessageSchema,
  type MailSearchSchema,
  type MailSubmissionSchema,
  type MailTestSchema,
  mailAgentOperations,
  mailConnector,
} from '../../contracts/connections/mail.js';
import { sha256 } from '../../kernel/json.js';
import { ConnectionError } from '../errors.js';
import { found } from '../evidence.js';
import type { Transport, TransportGround } from '../transport.js';
import { Exchanges } from './exchanges.js';
import { type MailAccount, MailAccounts } from './mail-accounts.js';
import { MailDrafts } from './mail-drafts.js';
import { explained, MailError } from './mail-error.js';
import { SearchCursors } from './search-cursors.js';
import type { ImapServer } from './server/imap.js';
import { askImap, askSmtp } from './server/in-thread.js';
import { Submissions } from './submissions.js';

const READING = { capability: 'mail.read' } as const;
const SENDING = { capability: 'mail.send' } as const;
const CANNOT_SEND = 'SMTP check failed. Verify its host, TLS and authentication settings.';
const NOT_SENT =
  'SMTP submission failed or its outcome is unknown. Check the server before preparing another send; this draft cannot be retried.';

/** Reads the mail of the user's accounts, and sends what the user has seen, once. */
export class StandardMail implements Transport {
  readonly #accounts: MailAccounts;
  readonly #exchanges: Exchanges;
  readonly #drafts: MailDrafts;
  readonly #submissions: Submissions;
  readonly #cursors: SearchCursors;

  constructor(
    private readonly ground: Pick<TransportGround, 'accounts' | 'store' | 'secrets' | 'directory'>,
    patienceMs?: number,
  ) {
    const now = () => ground.store.now();
    this.#accounts = new MailAccounts(ground);
    this.#exchanges = new Exchanges(this.#accounts, patienceMs);
    this.#submissions = new Submissions(join(ground.directory, 'mail-submissions.json'), now);
    this.#drafts = new MailDrafts(now, this.#submissions);
    this.#cursors = new SearchCursors(now);
  }

  serves(connectorId: string): boolean {
    return connectorId === mailConnector.id;
  }

  saveCredentials({ id, expectedRevision: revision, ...passwords }: MailInput<'mail.credentials.save'>) {
    return this.#exchanges.alone(id, async () => ({
      id,
      revision: await this.#accounts.savePasswords(this.#accounts.usable(id, { revision }), passwords),
    }));
  }

  /** Signs in, and records what that allows. The same servers as before keep the user's approval. */
  test({ id, expectedRevision: revision }: MailInput<'mail.test'>, signal?: AbortSignal): Promise<MailTestSchema> {
    return this.#exchanges.alone(id, async () => {
      const account = this.#accounts.usable(id, { revision });
      const server = await this.#accounts.imapServer(account);
      await this.#exchanges.ask(account, {}, (stopping) => askImap('checkInbox', [server], stopping), signal);
      const smtpError = account.config.smtp ? await this.#sendingFault(account, signal) : null;
      const smtpVerified = account.config.smtp !== undefined && smtpError === null;
      if (signal?.aborted) throw new MailError('Mail request cancelled.');
      this.#accounts.usable(id, { revision });
      return {
        id,
        revision: await this.#record(account, smtpVerified ? ['mail.read', 'mail.send'] : ['mail.read']),
        imapVerified: true,
        smtpVerified,
        mailSent: false,
        smtpError: smtpError && `${smtpError} IMAP remains available.`,
      };
    });
  }

  folders({ id }: MailInput<'mail.folders'>, signal?: AbortSignal): Promise<MailFoldersSchema> {
    return this.#read(id, signal, (server, stopping) => askImap('listFolders', [server], stopping));
  }

  search({ id, cursor, ...filters }: MailInput<'mail.search'>, signal?: AbortSignal): Promise<MailSearchSchema> {
    return this.#read(id, signal, async (server, stopping, { revision }) => {
      const question = { id, revision, ...filters };
      const place = cursor === undefined ? null : this.#cursors.read(question, cursor);
      const { next, ...found } = await askImap('searchMailbox', [server, filters, place], stopping);
      return { ...found, nextCursor: next && this.#cursors.write(question, next), truncated: next !== null };
    });
  }

  message({ id, ...message }: MailInput<'mail.message'>, signal?: AbortSignal): Promise<MailMessageSchema> {
    return this.#read(id, signal, (server, stopping) => askImap('readMessage', [server, message], stopping));
  }

  prepare(input: MailInput<'mail.prepare'>): Promise<MailDraftSchema> {
    return this.#exchanges.inTurn(input.id, async () =>
      this.#drafts.prepare(this.#accounts.usable(input.id, SENDING), input),
    );
  }

  drafts({ id }: MailInput<'mail.drafts'>): Promise<{ drafts: MailDraftSchema[]; doubtful?: MailSubmissionSchema[] }> {
    return this.#exchanges.beside(async () => {
      const latest = this.#drafts.latest(this.#accounts.usable(id, SENDING));
      const doubtful = await this.#submissions.doubtful(id);
      return { drafts: latest ? [latest] : [], ...(doubtful.length > 0 && { doubtful }) };
    });
  }

  /** Nobody can call it off: once the server has a part of the message, only the server knows what becomes of it. */
  send({ id, draftId, expectedRevision }: MailInput<'mail.send'>): Promise<MailDraftSchema> {
    const submit = async () => {
      const account = this.#accounts.usable(id, SENDING);
      const draft = this.#drafts.sendable(draftId, account, expectedRevision);
      const server = await this.#accounts.smtpServer(account);
      return this.#exchanges.guard(account, SENDING, (stopping) =>
        this.#drafts.submit(draft, () => askSmtp('submit', [server, draft], stopping)),
      );
    };
    return this.#exchanges.alone(id, submit, NOT_SENT);
  }

  check(id: string, signal?: AbortSignal): Promise<MailTestSchema> {
    return this.test({ id, expectedRevision: this.ground.accounts.get(id).revision }, signal);
  }

  signIn(id: string, signal?: AbortSignal): Promise<MailTestSchema> {
    return this.check(id, signal);
  }

  /** A mail account has two passwords, which `saveCredentials` takes. */
  async saveSecret(): Promise<never> {
    throw new ConnectionError('connector-unavailable');
  }

  async disconnect(id: string, revision: number): Promise<void> {
    await this.ground.accounts.authorization(id, revision, null);
    await this.ground.secrets.remove(id);
    this.#drafts.forget(id);
    await this.#submissions.forget(id);
  }

  tools(): ConnectionToolsSchema {
    return { operations: [...mailAgentOperations], sendOperation: 'mail.send', sendUserOnly: true };
  }

  close(): Promise<void> {
    return this.#exchanges.close();
  }

  #read<Answer>(
    id: string,
    signal: AbortSignal | undefined,
    read: (server: ImapServer, stopping: { signal: AbortSignal }, account: MailAccount) => Promise<Answer>,
  ): Promise<Answer> {
    const question = async () => {
      const account = this.#accounts.usable(id, READING);
      const server = await this.#accounts.imapServer(account);
      return this.#exchanges.ask(account, READING, (stopping) => read(server, stopping, account), signal);
    };
    return this.#exchanges.inTurn(id, question, signal);
  }

  /** What stands in the way of sending, if anything does: reading works all the same. */
  async #sendingFault(account: MailAccount, signal: AbortSignal | undefined): Promise<string | null> {
    try {
      const server = await this.#accounts.smtpServer(account);
      await this.#exchanges.ask(account, {}, (stopping) => askSmtp('checkSending', [server], stopping), signal);
      return null;
    } catch (error) {
      return explained(error, CANNOT_SEND).message;
    }
  }

  async #record({ id, revision, config }: MailAccount, scopes: readonly string[]): Promise<number> {
    const { accounts, store } = this.ground;
    const signedIn = await accounts.reconcileSession(id, revision, sha256(JSON.stringify(config)), scopes);
    const evidence = scopes.map((capabilityId) => {
      const code = capabilityId === 'mail.read' ? 'verified' : 'requires-target-write-trial';
      return found(store.now(), { capabilityId, status: 'available', code });
    });
    await accounts.checked(id, signedIn.revision, evidence);
    return signedIn.revision;
  }
}
