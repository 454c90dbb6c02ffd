import { defaultBrand } from '../../../contracts/application.js';
import { type AgentDirectoryRow, readAgent, readAgentDirectory } from '../../shared/agent-directory.js';
import { type Bridge, HostRefusal } from '../../shared/bridge.js';
import { ask } from '../../shared/chat-target.js';
import { kept, type Store } from '../../shared/store.js';
import { rowOf } from '../../shared/workspace.js';
import type { RootState } from './state.js';

/** The end of a turn and its new session, for example, are told one after the other and mean one read. */
const GATHER_MS = 30;

/** The one reader of the agents for the whole page. Only its latest read changes what the page shows. */
export class DirectoryReader {
  /** Of the latest read; an older one ends when it sees that it has been aborted. */
  #reading = new AbortController();
  #latest: Promise<void> | undefined;

  constructor(
    private readonly api: Bridge,
    private readonly store: Store<RootState>,
    /** Called when more is known, by a read that nothing has overtaken. */
    private readonly onRead: () => void,
  ) {}

  /** Something has changed: what is being read now would be out of date. Calls that come together share one read. */
  refresh(waitMs = GATHER_MS): Promise<void> {
    this.close();
    const reading = new AbortController();
    this.#reading = reading;
    this.store.set({ directoryLoading: true });
    const latest = this.#read(reading.signal, waitMs).then(() => (reading.signal.aborted ? this.#latest : undefined));
    this.#latest = latest;
    return latest;
  }

  /** Somebody wants to see the agents as they are. A read in flight shows just that. */
  look(): Promise<void> {
    return this.store.state.directoryLoading && this.#latest ? this.#latest : this.refresh();
  }

  /** Voids the read in flight. Whoever waits for it waits for the next one, if there is one. */
  close(): void {
    this.#reading.abort();
    this.#latest = undefined;
  }

  async #read(signal: AbortSignal, waitMs: number): Promise<void> {
    if (waitMs) await new Promise((resolve) => setTimeout(resolve, waitMs));
    if (signal.aborted) return;
    const { chats, agents } = this.store.state;
    const epoch = chats.contextEpoch; // tells the conversations whether they know better by then
    const isFirst = agents.length === 0;
    try {
      const rows = await this.#readAll(signal, (some) => {
        for (const { id, sessionId } of some) chats.reconcileSession(id, sessionId, epoch);
        if (isFirst) this.#begin(some);
      });
      this.#show(rows);
      const { selected } = this.store.state;
      const now = selected && rowOf(this.store.state, selected);
      this.store.set({
        selected: now && !now.archived ? selected : undefined,
        remembered: undefined,
        directoryError: '',
        directoryLoading: false,
      });
    } catch (error) {
      if (signal.aborted) return;
      const directoryError = (error as Error).message || 'Cannot read Agents.';
      this.store.set({ directoryError, directoryLoading: false });
    }
    this.onRead();
  }

  /** An agent that changes meanwhile makes the read fail. That is no news for the user, unless it never ends. */
  async #readAll(signal: AbortSignal, onRows: (rows: readonly AgentDirectoryRow[]) => void) {
    for (let triesLeft = 4; ; triesLeft--) {
      try {
        return await readAgentDirectory(this.api, signal, onRows);
      } catch (error) {
        const hasChanged = error instanceof HostRefusal && error.failure.code === 'AGENT_CONFLICT';
        if (!hasChanged || signal.aborted || triesLeft === 0) throw error;
      }
    }
  }

  /** A thousand agents take a second. The assistant is among the first, and a conversation can begin at once. */
  #begin(rows: readonly AgentDirectoryRow[]): void {
    const others = this.store.state.agents.filter(({ id }) => !rows.some((row) => row.id === id));
    this.#show([...others, ...rows]);
    this.onRead();
  }

  /** Reads some agents afresh, which is quick however many others there are. Whoever is gone leaves the list. */
  async renew(ids: readonly string[]): Promise<void> {
    const { chats } = this.store.state;
    const read = await Promise.all(ids.map((id) => readAgent(this.api, id).catch(nothingIfGone)));
    const { agents, chats: now } = this.store.state;
    if (now !== chats) return; // those were of another workspace
    const fresh = new Map(read.flatMap((row) => (row ? [[row.id, row]] : [])));
    const kept = agents.flatMap((row) => (ids.includes(row.id) ? (fresh.get(row.id) ?? []) : row));
    const added = [...fresh.values()].filter(({ id }) => !rowOf(this.store.state, id));
    this.#show([...kept, ...added]);
  }

  /** One agent as it is now; undefined when it is gone. */
  async find(agentId: string): Promise<AgentDirectoryRow | undefined> {
    await this.renew([agentId]);
    return rowOf(this.store.state, agentId);
  }

  /** What did not change stays the same object, and nothing that shows it is drawn again. */
  #show(rows: readonly AgentDirectoryRow[]): void {
    const { agents: old, settings } = this.store.state;
    const known = new Map(old.map((row) => [row.id, row]));
    const agents = rows.map((fresh) => {
      const row = fresh.id === ask.id ? { ...fresh, name: `Ask ${settings?.brandName ?? defaultBrand}` } : fresh;
      return kept(known.get(row.id), row);
    });
    const same = agents.length === old.length && agents.every((row, index) => row === old[index]);
    if (!same) this.store.set({ agents });
  }
}

function nothingIfGone(failure: unknown): undefined {
  if (failure instanceof HostRefusal && failure.failure.code === 'AGENT_NOT_FOUND') return;
  throw failure;
}
