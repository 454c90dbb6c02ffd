import type { AgentStateEvent } from '../../../contracts/agents/agent-state-event.js';
import type { ExecutionEvent } from '../../../contracts/executions/execution-event.js';
import { REMOVED_OUTPUT_GROUP } from '../../../contracts/outputs/output-listing.js';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { Store } from '../../shared/store.js';
import type { Format } from './file-kinds.js';
import { type Listing, type Place, readListing } from './read-listing.js';

const GATHER_MS = 300;
/** While agents write into a large folder, looking into it takes at most one part of so many of the time. */
const REST = 10;
const MAX_REST_MS = 10_000;

export interface ViewState extends Place, Listing {
  /** All that is there has been read. Until then, the listing is the beginning of it. */
  isComplete: boolean;
  /** Somebody waits for what is being read. */
  isLoading: boolean;
  error: string;
  query: string;
  format: Format | 'all';
  /** The path of the file that is shown. */
  selected: string | undefined;
  /** Rises whenever files may have changed. */
  round: number;
}

/** Where the user is in the output folder, and what is there. While that is read again, all stays as it was. */
export class OutputView extends Store<ViewState> {
  #stop = () => {};
  #timer: ReturnType<typeof setTimeout> | undefined;
  #restsUntil = 0;

  constructor(
    private readonly api: Bridge,
    agentId: string | undefined,
  ) {
    super({
      group: agentId,
      flat: true,
      directory: '',
      selected: undefined,
      ...unread,
      isLoading: true,
      error: '',
      query: '',
      format: 'all',
      round: 0,
    });
  }

  /** Keeps the view true until the function that it gives is called. */
  start(): () => void {
    this.refresh();
    const ends = [
      this.api.onAgentStateChanged((event) => this.#onAgentState(event)),
      this.api.onExecutionEvent(({ type }) => finished.has(type) && this.#lookSoon()),
    ];
    return () => {
      for (const end of ends) end();
      clearTimeout(this.#timer);
      this.#stop();
    };
  }

  refresh(): void {
    this.set({ isLoading: true, round: this.state.round + 1 });
    void this.#read();
  }

  /** Undefined leads back to all groups. */
  openGroup(group: Place['group']): void {
    this.#go({ group, directory: '', selected: undefined });
  }

  openFolder(directory: string): void {
    this.#go({ directory, selected: undefined });
  }

  switchFolders(): void {
    this.#go({ flat: !this.state.flat, directory: '' });
  }

  select(path: string): void {
    this.set({ selected: path });
  }

  /** From among all groups, shows a file in its own. */
  find(path: string): void {
    const owner = this.state.entries.find((entry) => entry.path === path)?.attribution?.agentId ?? null;
    const group = path.startsWith('removed/') ? REMOVED_OUTPUT_GROUP : owner;
    this.#go({ group, flat: true, directory: '', query: '', format: 'all', selected: path });
  }

  /** The file that was shown is gone, or all of them are. */
  leave(directory = this.state.directory): void {
    this.set({ directory, selected: undefined });
    this.refresh();
  }

  #go(target: Partial<ViewState>): void {
    const { group, flat, directory } = this.state;
    this.set(target);
    const isElsewhere = group !== this.state.group || flat !== this.state.flat || directory !== this.state.directory;
    if (!isElsewhere) return;
    this.set({ ...unread, isLoading: true });
    void this.#read();
  }

  #onAgentState({ agentId, kind }: AgentStateEvent): void {
    if (kind === 'deleted' && agentId === this.state.group) this.openGroup(REMOVED_OUTPUT_GROUP);
    else this.#lookSoon();
  }

  /** Once for a burst of events. */
  #lookSoon(): void {
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => {
      this.set({ round: this.state.round + 1 });
      const restMs = this.#restsUntil - performance.now();
      if (restMs > 0) this.#timer = setTimeout(() => void this.#read(), restMs);
      else void this.#read();
    }, GATHER_MS);
  }

  /** Only the latest read counts. */
  async #read(): Promise<void> {
    this.#stop();
    const ended = new AbortController();
    const { signal } = ended;
    this.#stop = () => ended.abort();
    const begun = performance.now();
    this.#restsUntil = begun + MAX_REST_MS;
    try {
      const listing = await readListing(this.api, this.state, signal, (beginning) => {
        if (!this.state.isComplete) this.#show(beginning);
      });
      this.#show(listing);
      this.set({ isComplete: true, isLoading: false, error: '' });
    } catch (error) {
      if (signal.aborted) return;
      this.set({ isLoading: false, error: (error as Error).message || t('Could not load output. Please refresh.') });
    }
    const ms = performance.now() - begun;
    this.#restsUntil = performance.now() + Math.min(ms * REST, MAX_REST_MS);
  }

  #show({ groups, entries }: Listing): void {
    const { state } = this;
    const isSame = JSON.stringify([groups, entries]) === JSON.stringify([state.groups, state.entries]);
    if (!isSame) this.set({ groups, entries });
    const { group, flat, selected } = state;
    if (group === undefined || !flat || selected !== undefined) return;
    this.set({ selected: entries.find(({ kind }) => kind === 'file')?.path });
  }
}

/** When they have happened, there may be other files. */
const finished: ReadonlySet<ExecutionEvent['type']> = new Set(['output', 'completed', 'failed', 'cancelled']);

const unread = { groups: [], entries: [], isComplete: false } as const;
