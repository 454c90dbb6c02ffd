import { randomUUID } from 'node:crypto';
import type { ConnectionToolsSchema } from '../../contracts/connections/connections.js';
import {
  type DatabaseInput,
  type DatabasePageSchema,
  databaseOperations,
  isDatabaseConnector,
} from '../../contracts/connections/database.js';
import { programFile } from '../../kernel/program-file.js';
import { ConnectionReadError } from '../errors.js';
import { found } from '../evidence.js';
import { replaceSecret } from '../replace-secret.js';
import type { Transport, TransportGround } from '../transport.js';
import { describeTable, identityStatements, tableStatements } from './catalog.js';
import { DatabaseError } from './database-error.js';
import { fileIdentity, serverIdentity } from './database-identity.js';
import { HeldResults, RESULT_LIFE_MS } from './held-results.js';
import { checkSql } from './read-only-sql.js';
import { CAPABILITY, type DatabaseCaller, type Question, RunningStatements } from './running-statements.js';

/** Asks the databases of the user's accounts, and can change nothing there. */
export class Databases implements Transport {
  readonly #statements: RunningStatements;
  readonly #results: HeldResults;

  constructor(
    private readonly ground: Pick<TransportGround, 'accounts' | 'store' | 'secrets'>,
    program = programFile('database-statement.js', import.meta.url),
  ) {
    this.#statements = new RunningStatements(ground, program);
    this.#results = new HeldResults(() => ground.store.now());
  }

  serves(connectorId: string): boolean {
    return isDatabaseConnector(connectorId);
  }

  async schemas({ id }: DatabaseInput<'database.schemas'>, caller: DatabaseCaller): Promise<DatabasePageSchema> {
    const { engine } = this.#statements.usable(id).config;
    return this.#ask(id, { sql: tableStatements[engine] }, caller);
  }

  async describe(input: DatabaseInput<'database.describe'>, caller: DatabaseCaller): Promise<DatabasePageSchema> {
    const { engine } = this.#statements.usable(input.id).config;
    return this.#ask(input.id, describeTable(engine, input), caller);
  }

  async query(input: DatabaseInput<'database.query'>, caller: DatabaseCaller): Promise<DatabasePageSchema> {
    const { id, queryId, ...question } = input;
    checkSql(question.sql, this.#statements.usable(id).config.engine);
    return this.#ask(id, question, caller, queryId);
  }

  /** Another page of what was read already. */
  async result({ id, cursor }: DatabaseInput<'database.result'>, { owner }: DatabaseCaller) {
    return this.#results.read(id, owner, cursor, (revision) => this.#statements.usable(id, { revision }));
  }

  /** The query itself ends a little later. */
  async cancel({ id, queryId }: DatabaseInput<'database.cancel'>, { owner }: DatabaseCaller) {
    this.#statements.usable(id);
    const running = this.#statements.find(queryId);
    if (running && (running.owner !== owner || running.connectionId !== id)) throw new ConnectionReadError('forbidden');
    running?.stop.abort();
    return { queryId, cancelled: running !== undefined };
  }

  /** Signs in, and records where that led to. The same place as before keeps the user's approval. */
  async test({ id, expectedRevision: revision }: DatabaseInput<'database.test'>, signal?: AbortSignal) {
    const { accounts, store } = this.ground;
    const access = { revision, isTest: true };
    const { config } = this.#statements.usable(id, access);
    const question = { sql: identityStatements[config.engine], maxRows: 1, timeoutMs: 5_000 };
    const { rows } = await this.#statements.run(id, question, { owner: 'test', signal }, randomUUID(), access);
    this.#statements.usable(id, access);

    const identity = config.engine === 'sqlite' ? fileIdentity(config.path) : serverIdentity(config, rows);
    const signedIn = await accounts.reconcileSession(id, revision, identity, [CAPABILITY]);
    const finding = { capabilityId: CAPABILITY, status: 'available', code: 'verified' } as const;
    await accounts.checked(id, signedIn.revision, [found(store.now(), finding)]);
    return { id, revision: signedIn.revision, authenticated: true as const };
  }

  check(id: string, signal?: AbortSignal) {
    return this.test({ id, expectedRevision: this.ground.accounts.get(id).revision }, signal);
  }

  signIn(id: string, signal?: AbortSignal) {
    return this.check(id, signal);
  }

  async saveSecret(id: string, revision: number, secret: string): Promise<void> {
    if (this.#statements.usable(id, { revision, isTest: true }).config.engine === 'sqlite') {
      throw new DatabaseError('credential-storage-unavailable');
    }
    await replaceSecret(this.ground, id, revision, secret);
    this.release(id);
  }

  async disconnect(id: string, revision: number): Promise<void> {
    await this.ground.accounts.authorization(id, revision, null);
    this.release(id);
    await this.ground.secrets.remove(id);
  }

  tools(): ConnectionToolsSchema {
    return { operations: databaseOperations.filter((id) => id !== 'database.test'), capability: CAPABILITY };
  }

  release(id: string): void {
    this.#results.forget(({ page }) => page.connectionId === id);
    this.#statements.stop(({ connectionId }) => connectionId === id);
  }

  releaseOwner(owner: string): void {
    this.#results.forget((held) => held.owner === owner);
    this.#statements.stop((running) => running.owner === owner);
  }

  async close(): Promise<void> {
    this.#results.forget(() => true);
    await this.#statements.close();
  }

  /** Runs the statement, keeps what it finds, and gives the first page of that. */
  async #ask(id: string, question: Question, caller: DatabaseCaller, queryId: string = randomUUID()) {
    const { owner, signal } = caller;
    const { revision } = this.#statements.usable(id);
    this.#results.requireRoom();
    if (this.#results.has(queryId)) throw new DatabaseError('query-id-already-used');

    const startedAt = this.ground.store.now();
    const { columns, rows, truncated } = await this.#statements.run(id, question, caller, queryId, { revision });
    const endedAt = this.ground.store.now();
    this.#statements.usable(id, { revision });
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    const page = {
      connectionId: id,
      queryId,
      columns,
      rows,
      returnedRowCount: rows.length,
      truncated,
      elapsedMs: endedAt - startedAt,
      fetchedAt: new Date(startedAt).toISOString(),
      expiresAt: new Date(endedAt + RESULT_LIFE_MS).toISOString(),
      nextCursor: null,
    };
    return this.#results.hold({ owner, revision, page });
  }
}
