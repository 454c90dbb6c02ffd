import { rmSync } from 'node:fs';
import { dirname } from 'node:path';
import { DatabaseSync, type DatabaseSyncInstance, type StatementSyncInstance } from '@photostructure/sqlite';
import { Refusal } from '../../contracts/operation.js';
import { syncFolder } from '../atomic-file.js';
import { Recent } from '../recent.js';
import { inEngine } from '../threads/start-thread.js';
import { DatabaseFault, databaseFault } from './database-fault.js';
import { claimFile, copyFile, refuseLinks } from './database-files.js';

export type DatabaseValue = string | number | bigint | null | Uint8Array;

/** Makes `version` of a schema from any version before it. */
export interface SchemaStep {
  readonly version: number;
  readonly change: (database: Database) => void;
}

const BUSY_MS = 3_000;

/**
 * Opens a file that belongs to this application, and creates it if need be, private to the user. For threads only: every
 * call waits for the file. Steps that the file lacks run in order, each in a transaction; a file of a newer version than
 * the last step is refused and stays as it is. `renew` is done at each opening. Where the disk may only be read, all this
 * happens in a copy.
 */
export async function openDatabase(
  path: string,
  steps: readonly SchemaStep[] = [],
  renew: (database: Database) => void = () => {},
): Promise<Database> {
  refuseLinks(path);
  const copy = (await claimFile(path)) ? undefined : copyFile(path);
  const database = new Database(path, copy);
  try {
    const newest = steps.at(-1)?.version ?? 0;
    if (database.version > newest) {
      throw new DatabaseFault('database-newer', `${path} was written by a newer version of the application.`, [path]);
    }
    // A power cut must not take back what was answered. On macOS, the disk itself has to be told as well.
    const level = (await syncFolder(dirname(copy ?? path))) ? 'EXTRA' : 'FULL'; // the first one has to flush the folder
    database.script(`PRAGMA synchronous = ${level}; PRAGMA fullfsync = ON`);
    for (const step of steps) database.bringTo(step);
    renew(database);
    if (copy) database.lock();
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

  /** With a copy, that is read in place of the file. */
  constructor(
    readonly path: string,
    private readonly copy?: string,
  ) {
    this.#connection = this.#told(
      () => new DatabaseSync(copy ?? path, { timeout: BUSY_MS, enableForeignKeyConstraints: true }),
    );
  }

  get isReadOnly(): boolean {
    return this.copy !== undefined;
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

  /** From here on a copy refuses changes, and lasts no longer than its connection. */
  lock(): void {
    this.get('PRAGMA journal_mode = MEMORY'); // needs no other files
    this.script('PRAGMA query_only = ON');
    this.#removeCopy();
  }

  /** The engine keeps the file open, with its locks, until the statements are collected. */
  close(): void {
    this.#rollBack();
    inEngine(() => this.#connection.close());
    this.#removeCopy();
  }

  #removeCopy(): void {
    if (!this.copy) return;
    try {
      rmSync(dirname(this.copy), { recursive: true, force: true });
    } catch {
      // Windows removes no open file
    }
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
