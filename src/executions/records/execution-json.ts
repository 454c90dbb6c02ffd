import { type AgentFolder, EXECUTIONS } from '../../formats/execution-files.js';
import { JsonStore, type JsonStoreOptions } from '../../kernel/json-store.js';
import { managedPath } from '../../kernel/managed-path.js';
import { Recent } from '../../kernel/recent.js';
import { explainRefusedFile } from '../../kernel/text-file.js';

/** One JSON file that executions can have beside their record. Change it only in a task that has the agent's files. */
export class ExecutionJson<Value> {
  readonly #stores = new Recent<string, JsonStore<Value>>(16);

  constructor(
    private readonly name: string,
    private readonly options: Omit<JsonStoreOptions<Value>, 'path'>,
  ) {}

  /** The saved value, shared and frozen. */
  async read(agent: AgentFolder, executionId: string): Promise<Value> {
    const store = await this.#storeOf(agent, executionId);
    return store.read().catch(explainRefusedFile);
  }

  /** Saves what `change` makes of the value; see `JsonStore.revise`. */
  async revise(agent: AgentFolder, executionId: string, change: (current: Value) => Value): Promise<Value> {
    const store = await this.#storeOf(agent, executionId);
    return store.revise(change).catch(explainRefusedFile);
  }

  async #storeOf({ directory }: AgentFolder, executionId: string): Promise<JsonStore<Value>> {
    const path = await managedPath(directory, `${EXECUTIONS}/${executionId}/${this.name}`);
    const store = this.#stores.get(path) ?? new JsonStore({ ...this.options, path });
    this.#stores.set(path, store);
    return store;
  }
}
