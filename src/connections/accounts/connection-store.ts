import type { ConnectorSchema } from '../../contracts/connections/connector.js';
import { ConnectionStateSchema } from '../../contracts/connections/state.js';
import { JsonStore } from '../../kernel/json-store.js';
import { ConnectionError } from '../errors.js';
import { builtInConnectors, type ConnectorRegistry, draftDescription, withDrafts } from './connector-registry.js';

/** Texts that users have imported may take much of this. */
const MAX_BYTES = 2 ** 29;

export type ConnectionState = ConnectionStateSchema;
type Sections = Partial<Omit<ConnectionState, 'version'>>;

const nothing: ConnectionState = ConnectionStateSchema.parse({ version: 1, connections: [] });

/**
 * Owns everything that the application remembers of connections, in one file. Whoever reads sees what was saved last, from
 * memory; what they get is shared and frozen.
 */
export class ConnectionStore {
  readonly #file: JsonStore<ConnectionState>;
  readonly #builtIn: ConnectorRegistry;
  #registry: ConnectorRegistry;
  #state = nothing;
  #isLoaded = false;

  constructor(
    path: string,
    connectors: readonly ConnectorSchema[],
    readonly now: () => number = Date.now,
  ) {
    this.#builtIn = builtInConnectors(connectors);
    this.#registry = this.#builtIn;
    this.#file = new JsonStore({
      path,
      schema: ConnectionStateSchema,
      initial: () => this.#state,
      maxBytes: MAX_BYTES,
      finalNewline: true,
      durable: true,
    });
  }

  /** Call once, before anything else. A file that cannot be read is refused and stays as it is. */
  async load(): Promise<void> {
    if (this.#isLoaded) throw new Error('Connections already loaded');
    await this.#revise((stored) => this.#interrupted(stored));
    this.#isLoaded = true;
  }

  /** The state as it was saved last. */
  get state(): ConnectionState {
    if (!this.#isLoaded) throw new Error('Load connections before use');
    return this.#state;
  }

  /** The present moment, for the records. */
  timestamp(): string {
    return new Date(this.now()).toISOString();
  }

  /**
   * Saves the sections that `edit` gives. It runs when every earlier change has ended, sees the state as it is then, and
   * refuses by throwing. Resolves with the state that it has made.
   */
  async change(edit: (state: ConnectionState) => Sections): Promise<ConnectionState> {
    if (!this.#isLoaded) throw new Error('Load connections before use');
    return this.#revise((current) => {
      const sections = edit(current);
      return Object.keys(sections).length > 0 ? withSections(current, sections) : current;
    });
  }

  /** What accounts can be had for: what comes with the application, then the user's own. */
  connectors(): ConnectorSchema[] {
    return [...this.#registry.values()];
  }

  connector(id: string): ConnectorSchema | undefined {
    return this.#registry.get(id);
  }

  isBuiltIn(connectorId: string): boolean {
    return this.#builtIn.has(connectorId);
  }

  /** Describes connectors of the user's own that are not active, too. */
  connectorDescription(id: string): ConnectorSchema {
    const known = this.#registry.get(id);
    if (known) return known;
    const draft = this.state.drafts.find(({ definition }) => definition.id === id);
    if (!draft) throw new ConnectionError('connector-unavailable');
    return draftDescription(draft);
  }

  /** Resolves when every change asked for so far has ended. */
  settled(): Promise<void> {
    return this.#file.settled();
  }

  async #revise(change: (current: ConnectionState) => ConnectionState): Promise<ConnectionState> {
    let registry = this.#registry;
    const saved = await this.#file.revise((current) => {
      const next = change(current);
      registry = withDrafts(this.#builtIn, next.drafts); // before the file is written: what it refuses could never be loaded
      return next;
    });
    this.#state = saved;
    this.#registry = registry;
    return saved;
  }

  /** Nobody can say what became of a write that was under way when the application ended, and guides wait for the user. */
  #interrupted(state: ConnectionState): ConnectionState {
    const updatedAt = this.timestamp();
    const isUnderWay = ({ state }: { state: string }) => state === 'running' || state === 'active';
    if (![...state.changes, ...state.setups].some(isUnderWay)) return state;
    const revised = <Record extends { revision: number }>(record: Record) => ({
      revision: record.revision + 1,
      updatedAt,
    });
    return {
      ...state,
      changes: state.changes.map((change) =>
        isUnderWay(change) ? { ...change, state: 'unknown' as const, ...revised(change) } : change,
      ),
      setups: state.setups.map((setup) =>
        isUnderWay(setup) ? { ...setup, state: 'paused' as const, ...revised(setup) } : setup,
      ),
    };
  }
}

/** Checks what is new. The rest was checked when it was read or saved, and may be large. */
function withSections(current: ConnectionState, sections: Sections): ConnectionState {
  const next = { ...current };
  for (const [name, section] of Object.entries(sections)) {
    const schema = ConnectionStateSchema.shape[name as keyof Sections];
    Object.assign(next, { [name]: schema.parse(section) });
  }
  return next;
}
