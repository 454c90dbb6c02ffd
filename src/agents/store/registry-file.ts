import { dirname } from 'node:path';
import { Refusal } from '../../contracts/operation.js';
import { CoalescedTask } from '../../kernel/coalesced-task.js';
import { JsonStore, StoredFileError } from '../../kernel/json-store.js';
import { entryAt } from '../../kernel/managed-path.js';
import { cutText } from '../../kernel/text.js';
import { registryPath } from '../../kernel/workspace-mark.js';
import { emptyRegistry, type Registry, registrySchema } from './registry.js';

/** The texts of improved agents are kept in it, so it can grow large. */
const MAX_BYTES = 256 * 2 ** 20;

/** The registry of one workspace, as its units of work see it. What it gives is shared and frozen. */
export interface RegistryAccess {
  readonly root: string;
  read(): Promise<Registry>;
  /** `change` refuses by throwing; nothing is written then, nor when it gives the same registry back. */
  revise(change: (current: Registry) => Registry | Promise<Registry>): Promise<Registry>;
}

/** The file "agents.json" of a workspace. When it is damaged, everything fails until its owner has repaired it. */
export class RegistryFile implements RegistryAccess {
  readonly #folder: string;
  readonly #path: string;
  readonly #store: JsonStore<Registry>;
  /** The window asks for many agents at once, and each of its requests begins with the registry. */
  readonly #reading = new CoalescedTask(async () => {
    await refuseLink(this.#folder);
    return this.#store.read().catch(async (error) => {
      await refuseLink(this.#path); // the store reads none, but cannot tell its owner so
      return explain(error);
    });
  });

  constructor(readonly root: string) {
    this.#path = registryPath(root);
    this.#folder = dirname(this.#path);
    this.#store = new JsonStore({
      path: this.#path,
      schema: registrySchema(root),
      initial: emptyRegistry,
      maxBytes: MAX_BYTES,
      indent: 2,
      durable: true,
    });
  }

  read(): Promise<Registry> {
    return this.#reading.request();
  }

  async revise(change: (current: Registry) => Registry | Promise<Registry>): Promise<Registry> {
    for (const path of [this.#folder, this.#path]) await refuseLink(path);
    return this.#store.revise(change).catch(explain);
  }
}

async function refuseLink(path: string): Promise<void> {
  if (!(await entryAt(path))?.isSymbolicLink()) return;
  throw new Refusal('AGENT_INVALID', 'Agent registry cannot use symbolic links.');
}

function explain(error: unknown): never {
  if (!(error instanceof StoredFileError)) throw error;
  const detail =
    error.code === 'invalid'
      ? 'Invalid Agent registry; repair it before continuing. No data was overwritten.'
      : 'Cannot read the Agent registry; it was not replaced.';
  const refusal = new Refusal('AGENT_STORAGE_FAILED', detail);
  const place = cutText(error.reason, { units: 1_000 }); // one mistake can be in a thousand agents
  throw refusal.because(new Error(place)); // whoever repairs it needs to know where
}
