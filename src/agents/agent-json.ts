import { rm } from 'node:fs/promises';
import { atomicFile } from '../kernel/atomic-file.js';
import { JsonStore, type JsonStoreOptions } from '../kernel/json-store.js';
import { managedPath } from '../kernel/managed-path.js';
import { readRegularFile } from '../kernel/regular-file.js';
import { explainRefusedFile } from '../kernel/text-file.js';

type Folder = { readonly directory: string };

/** One JSON file that each agent has among its own. Change it only in a task of `AgentStore.access`. */
export class AgentJson<Value> {
  readonly #stores = new Map<string, JsonStore<Value>>();

  constructor(
    private readonly relative: string,
    private readonly options: Omit<JsonStoreOptions<Value>, 'path'>,
  ) {}

  path({ directory }: Folder): Promise<string> {
    return managedPath(directory, this.relative, true);
  }

  /** Gives the function that puts the file back as it is now, byte for byte. */
  async keep(agent: Folder): Promise<() => Promise<void>> {
    const path = await this.path(agent);
    const file = await readRegularFile(path, this.options.maxBytes ?? Number.POSITIVE_INFINITY);
    return () => (file ? atomicFile(path, file.bytes) : rm(path, { force: true }));
  }

  /** The saved value, shared and frozen. */
  async read(agent: Folder): Promise<Value> {
    const store = await this.#storeOf(agent);
    return store.read().catch(explainRefusedFile);
  }

  /** Saves what `change` makes of the value; see `JsonStore.revise`. */
  async revise(agent: Folder, change: (current: Value) => Value | Promise<Value>): Promise<Value> {
    const store = await this.#storeOf(agent);
    return store.revise(change).catch(explainRefusedFile);
  }

  async #storeOf(agent: Folder): Promise<JsonStore<Value>> {
    const path = await this.path(agent);
    const store = this.#stores.get(path) ?? new JsonStore({ ...this.options, path });
    this.#stores.set(path, store);
    return store;
  }
}
