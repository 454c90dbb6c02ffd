import type { Database } from '../../kernel/database/database.js';

/** Says what must be read anew, for whoever keeps in memory what is looked at for every request. */
export class ChangedRows {
  readonly #ids = new Set<string>();
  /** Changes when another connection has written. */
  #version: unknown;

  constructor(
    private readonly database: Database,
    /** Takes the ids of things as a JSON list; undefined stands for all. */
    private readonly read: (ids: string | undefined) => void,
  ) {}

  /** To be told of every thing that this connection has written. */
  add(ids: readonly string[]): void {
    for (const id of ids) this.#ids.add(id);
  }

  /** To be told when kinds have changed, which say where a thing belongs. */
  addAll(): void {
    this.#version = undefined;
  }

  catchUp(): void {
    const version = this.database.get<{ data_version: number }>('PRAGMA data_version')?.data_version;
    if (version !== this.#version) this.read(undefined);
    else if (this.#ids.size > 0) this.read(JSON.stringify([...this.#ids]));
    this.#version = version;
    this.#ids.clear();
  }
}
