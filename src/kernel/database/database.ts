import { chmodSync, closeSync, lstatSync, openSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync, type DatabaseSyncInstance, type StatementSyncInstance } from '@photostructure/sqlite';
import { Refusal } from '../../contracts/operation.js';
import { failedWith } from '../errors.js';
import { makeFolder } from '../make-folder.js';
import { Recent } from '../recent.js';
import { inEngine } from '../threads/start-thread.js';
import { DatabaseFault, databaseFault } from './database-fault.js';

export type DatabaseValue = string | number | bigint | null | Uint8Array;

/** Makes `version` of a schema from any version before it. */
export interface SchemaStep {
  readonly version: number;
  readonly change: (database: Database) => void;
}

const BUSY_MS = 3_000;
/** What the engine writes beside a file. */
export const COMPANIONS = ['-journal', '-wal', '-shm'];

/**
 * Opens a file that belongs to this application, and creates it if need be, private to the user. For threads only: every
 * call waits for the file. Steps that the file lacks run in order, each in a transaction; a file of a newer version than
 * the last step is refused and stays as it is.
 */
export async function openDatabase(path: string, steps: readonly SchemaStep[] = []): Promise<Database> {
  const folder = dirname(path);
  refuseLink(folder);
  await makeFolder(folder, dirname(folder)); // where a workspace is away, nothing is made in its place
  for (const each of [folder, path, ...COMPANIONS.map((companion) => path + companion)]) refuseLink(each);
  createPrivately(path);
  const database = new Database(path);
  try {
    const newest = steps.at(-1)?.version ?? 0;
    if (database.version > newest) {
      throw new DatabaseFault('database-newer', `${path} was written by a newer version of the application.`, [path]);
    }
    chmodSync(path, 0o600);
    database.script('PRAGMA synchronous = EXTRA'); // else a power cut takes back what was answered
    for (const step of steps) database.bringTo(step);
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

/** One open connection. Values are always bound, never part of the SQL. */
export class Database {
  readonly #connection: DatabaseSyncInstance;
  readonly #statements = new Recent<string, StatementSyncInstance>(200);

  constructor(readonly path: string) {
    this.#connection = this.#told(
      () => new DatabaseSync(path, { timeout: BUSY_MS, enableForeignKeyConstraints: true }),
    );
  }

  get version(): number {
    return this.get<{ user_version: number }>('PRAGMA user_version')?.user_version ?? 0;
  }

  /** Gives the number of rows that it changed. */
  run(sql: string, ...values: DatabaseValue[]): number {
    return this.#told(() => Number(this.#statement(sql, values).run(...values).changes));
  }

  get<Row>(sql: string, ...values: DatabaseValue[]): Row | undefined {
    return this.#told(() => this.#statement(sql, values).get(...values) as Row | undefined);
  }

  all<Row>(sql: string, ...values: DatabaseValue[]): Row[] {
    return this.#told(() => this.#statement(sql, values).all(...values) as Row[]);
  }

  /** Several statements without values, such as those that create tables. */
  script(sql: string): void {
    this.#told(() => this.#connection.exec(sql));
  }

  /** Holds the write lock from the start. Everything in it stays, or nothing. */
  transaction<Result>(work: () => Result): Result {
    this.script('BEGIN IMMEDIATE');
    try {
      const result = work();
      this.script('COMMIT');
      return result;
    } catch (error) {
      this.#rollBack();
      throw error;
    }
  }

  /** Makes a function usable in SQL. It must give the same result for the same values. */
  define(name: string, work: (...values: never[]) => DatabaseValue): void {
    inEngine(() => this.#connection.function(name, { deterministic: true, directOnly: true }, work));
  }

  bringTo({ version, change }: SchemaStep): void {
    if (this.version >= version) return;
    this.transaction(() => {
      if (this.version >= version) return; // another connection was faster
      change(this);
      this.script(`PRAGMA user_version = ${version}`);
    });
  }

  /** The engine keeps the file open, with its locks, until the statements are collected. */
  close(): void {
    this.#rollBack();
    inEngine(() => this.#connection.close());
  }

  #rollBack(): void {
    inEngine(() => this.#connection.isTransaction && this.#connection.exec('ROLLBACK'));
  }

  #statement(sql: string, values: readonly DatabaseValue[]): StatementSyncInstance {
    if (values.some(isUnstorable)) {
      throw new Refusal('INVALID_REQUEST', 'A text holds a NUL character or half a character.');
    }
    const known = this.#statements.get(sql);
    if (known) return known;
    const statement = this.#connection.prepare(sql);
    this.#statements.set(sql, statement);
    return statement;
  }

  #told<Result>(work: () => Result): Result {
    try {
      return inEngine(work);
    } catch (error) {
      throw databaseFault(error, this.path);
    }
  }
}

/** The engine would cut it at the one and replace the other, without a word. */
const isUnstorable = (value: DatabaseValue): boolean =>
  typeof value === 'string' && (value.includes('\0') || /\p{Surrogate}/u.test(value));

function refuseLink(path: string): void {
  if (lstatSync(path, { throwIfNoEntry: false })?.isSymbolicLink()) {
    throw new DatabaseFault('database-link', `${path} must not be a symbolic link.`, [path]);
  }
}

/** A file that is there is never opened here: closing it would release the locks that this process holds on it. */
function createPrivately(path: string): void {
  try {
    closeSync(openSync(path, 'wx', 0o600));
  } catch (error) {
    if (!failedWith(error, 'EEXIST')) throw error;
  }
}
