import type { ConnectionSchema } from '../../contracts/connections/account.js';
import { type DatabaseConfigurationSchema, isDatabaseConnector } from '../../contracts/connections/database.js';
import { eitherSignal } from '../../kernel/deadline.js';
import { ConnectionReadError } from '../errors.js';
import { Patience } from '../patience.js';
import type { TransportGround } from '../transport.js';
import { watchAccess } from '../watch-access.js';
import { DatabaseError } from './database-error.js';
import { databaseFile, fileIdentity } from './database-identity.js';
import { runStatement } from './run-statement.js';
import type { Statement, StatementResult } from './statement/statement.js';

export const CAPABILITY = 'database.read';
const MAX_RUNNING = 8;
const MAX_RUNNING_OF_ACCOUNT = 2;
/** Servers keep to the limit themselves, and say so. */
const SERVER_GRACE_MS = 5_000;

export interface DatabaseCaller {
  /** An execution, or "local" for the user: its results and queries are nobody else's. */
  readonly owner: string;
  readonly signal?: AbortSignal | undefined;
}

export type Question = Pick<Statement, 'sql'> & Partial<Pick<Statement, 'parameters' | 'maxRows' | 'timeoutMs'>>;

interface Access {
  readonly revision?: number;
  /** Only the test of the sign-in, which comes first, needs no approval. */
  readonly isTest?: boolean;
}

interface Running {
  readonly connectionId: string;
  readonly owner: string;
  readonly stop: AbortController;
  readonly work: Promise<StatementResult>;
}

/** Runs statements for accounts that may be asked, and stops them when that changes. */
export class RunningStatements {
  readonly #running = new Map<string, Running>();
  #isClosed = false;

  constructor(
    private readonly ground: Pick<TransportGround, 'accounts' | 'secrets'>,
    private readonly program: URL,
  ) {}

  /** The account, if it may be asked now. A wait may have changed that. */
  usable(id: string, access: Access = {}) {
    const { accounts } = this.ground;
    const account = accounts.get(id);
    const config = configurationOf(account);
    const unapproved = () =>
      isMoved(account, config) ? 'connection-changed' : accounts.hindrance(id, { capability: CAPABILITY });
    const hindrance = accounts.hindrance(id, access) ?? (access.isTest ? undefined : unapproved());
    if (hindrance) throw new ConnectionReadError(hindrance);
    return { revision: account.revision, config };
  }

  /** A statement counts as running until its process has ended. */
  async run(id: string, question: Question, { owner, signal }: DatabaseCaller, queryId: string, access: Access) {
    this.#requireNew(queryId);
    const patience = new Patience({ signal });
    while (this.#isFull(id) && !patience.isOver) {
      await patience.forOneOf([...this.#running.values()].map(({ work }) => work));
    }
    patience.release();
    this.#requireNew(queryId);
    if (this.#isFull(id)) throw new ConnectionReadError(signal?.aborted ? 'cancelled' : 'read-capacity');
    const stop = new AbortController();
    const work = this.#execute(id, question, access, eitherSignal(stop.signal, signal));
    this.#running.set(queryId, { connectionId: id, owner, stop, work });
    try {
      return await work;
    } finally {
      this.#running.delete(queryId);
    }
  }

  #requireNew(queryId: string): void {
    if (this.#isClosed) throw new DatabaseError('database-closed');
    if (this.#running.has(queryId)) throw new DatabaseError('query-id-active');
  }

  #isFull(id: string): boolean {
    const ofAccount = [...this.#running.values()].filter(({ connectionId }) => connectionId === id);
    return this.#running.size >= MAX_RUNNING || ofAccount.length >= MAX_RUNNING_OF_ACCOUNT;
  }

  async #execute(id: string, question: Question, access: Access, signal: AbortSignal): Promise<StatementResult> {
    const check = () => this.usable(id, access);
    const { config } = check();
    const isFile = config.engine === 'sqlite';
    const statement = {
      parameters: [],
      maxRows: 1_000,
      timeoutMs: 30_000,
      ...question,
      config: isFile ? { ...config, path: databaseFile(config.path) } : config,
      password: isFile ? null : await this.ground.secrets.get(id),
    };
    check();
    if (signal.aborted) throw new ConnectionReadError('cancelled');
    const timeoutMs = statement.timeoutMs + (isFile ? 0 : SERVER_GRACE_MS);
    const watched = watchAccess(check, { signal, timeoutMs });
    try {
      return await runStatement(this.program, statement, watched.signal);
    } finally {
      watched.stop();
    }
  }

  find(queryId: string): Running | undefined {
    return this.#running.get(queryId);
  }

  stop(isMeant: (running: Running) => boolean): void {
    for (const running of this.#running.values()) if (isMeant(running)) running.stop.abort();
  }

  async close(): Promise<void> {
    this.#isClosed = true;
    this.stop(() => true);
    await Promise.allSettled([...this.#running.values()].map(({ work }) => work));
  }
}

function configurationOf({ connectorId, databaseConfiguration }: ConnectionSchema): DatabaseConfigurationSchema {
  if (!isDatabaseConnector(connectorId) || !databaseConfiguration) throw new DatabaseError('configure-database-first');
  return databaseConfiguration;
}

const isMoved = ({ sessionIdentity }: ConnectionSchema, config: DatabaseConfigurationSchema): boolean =>
  config.engine === 'sqlite' && sessionIdentity !== fileIdentity(config.path);
