import { join } from 'node:path';
import {
  ConnectionBindingsSchema,
  mergeConnectionSources,
  sameBindings,
} from '../contracts/connections/connection-bindings.js';
import { Refusal } from '../contracts/operation.js';
import { JsonStore, StoredFileError } from '../kernel/json-store.js';
import { KeyedQueue } from '../kernel/keyed-queue.js';
import { textMap } from '../kernel/records.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
import type { SettingsStore } from '../settings/service.js';

type Sources = ConnectionBindingsSchema;
type Entries = ReadonlyMap<string, Sources>;

/** Where a text is kept: with the application, or in the workspace, which can move to another computer. */
export type Place = 'application' | 'workspace';

/** The names of what lists tell of an agent: how it is called and what it is for, and what it says that it can do. */
export const nameOf = (agentId: unknown): string => `agent ${agentId}`;
export const abilityOf = (agentId: unknown): string => `ability ${agentId}`;

const schema = textMap(ConnectionBindingsSchema);

/**
 * The accounts whose data can be in texts that agents write for each other, by the names of these texts. Where no account was
 * known to the writer, there is nothing to find.
 */
export class AccountTraces {
  readonly #files = new Map<string, JsonStore<Entries>>();
  readonly #writing = new KeyedQueue();

  constructor(
    private readonly folderOf: (place: Place) => string,
    /** Any of these accounts can be in a text when nobody can say any more whose data it holds. */
    private readonly allAccounts: () => Sources,
  ) {}

  /** Counts these accounts to texts, beside those that are known. */
  async add(place: Place, texts: readonly string[], sources: Sources): Promise<void> {
    await this.#revise(place, (entries) => {
      const added = texts.map((text) => [text, mergeConnectionSources(entries.get(text) ?? [], sources)] as const);
      const isKnown = added.every(([text, all]) => sameBindings(entries.get(text) ?? [], all));
      return isKnown ? entries : new Map([...entries, ...added]);
    });
  }

  /**
   * `add` for texts that `write` is about to write: nobody reads them before. The first is named after nothing else,
   * and has no traces when it was not written after all.
   */
  during<Answer extends { readonly ok: boolean }>(
    place: Place,
    texts: readonly string[],
    sources: Sources,
    write: () => Promise<Answer>,
  ): Promise<Answer> {
    const [first = ''] = texts;
    return this.#writing.run(`${place} ${first}`, async () => {
      const isKnown = (await this.#read(place))?.has(first);
      await this.add(place, texts, sources);
      const answer = await write();
      const isKept = (text: string) => isKnown || text !== first;
      if (!answer.ok) await this.#revise(place, (entries) => new Map([...entries].filter(([text]) => isKept(text))));
      return answer;
    });
  }

  /** Those of the texts that hold account data. */
  async among(texts: ReadonlySet<string>): Promise<Entries> {
    const found = new Map<string, Sources>();
    for (const place of ['application', 'workspace'] as const) {
      const entries = await this.#read(place);
      for (const text of texts) {
        const sources = entries ? entries.get(text) : this.allAccounts();
        if (sources?.length) found.set(text, mergeConnectionSources(found.get(text) ?? [], sources));
      }
    }
    return found;
  }

  /** Undefined when the file is damaged. */
  async #read(place: Place): Promise<Entries | undefined> {
    try {
      return await this.#fileIn(place).read();
    } catch (error) {
      if (!(error instanceof StoredFileError)) throw error;
      console.error(`Texts of agents count as account data: ${error.reason}`);
      return undefined;
    }
  }

  async #revise(place: Place, change: (entries: Entries) => Entries): Promise<void> {
    try {
      await this.#fileIn(place).revise(change);
    } catch (error) {
      throw error instanceof StoredFileError ? new Refusal('AGENT_STORAGE_FAILED', error.reason).because(error) : error;
    }
  }

  #fileIn(place: Place): JsonStore<Entries> {
    const path = join(this.folderOf(place), place === 'workspace' ? '.ruravo' : '', 'account-traces.json');
    const file = this.#files.get(path) ?? new JsonStore<Entries>({ path, schema, initial: () => new Map() });
    this.#files.set(path, file);
    return file;
  }
}

export interface Tracing {
  readonly traces: AccountTraces;
}

interface TraceServices {
  readonly store: Pick<SettingsStore, 'workspace'>;
  readonly connections: { applicationBindings(): Sources };
}

export const openTraces = ({ directory }: Ground, { store, connections }: TraceServices): Opened<Tracing> => ({
  traces: quiet(
    new AccountTraces(
      (place) => (place === 'workspace' ? store.workspace() : directory),
      () => connections.applicationBindings(),
    ),
  ),
});
