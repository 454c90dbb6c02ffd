import { phrase } from './language/translate.js';
import { Store } from './store.js';

export interface RecentItem {
  /** Unique within one list. */
  id: string;
  title: string;
  /** The title is a path: of a long one, the file name is shown. */
  isPath?: boolean;
  preview?: string;
  /** A date as text. */
  at?: string;
  status?: string;
}

export interface RecentPage {
  items: readonly RecentItem[];
  nextOffset: number | null;
}

/** Gives one page of what matches the query. What it rejects with is shown. */
export type RecentLoader = (query: string, offset: number, signal: AbortSignal) => Promise<RecentPage>;

const PAGE_ITEMS = 5;
const TYPING_MS = 150;

/** Wide and narrow characters of the same letter match. */
const plain = (text: string): string => text.normalize('NFKC').toLowerCase();

/** A loader for items that are all at hand. */
export const recentItems =
  (items: readonly RecentItem[]): RecentLoader =>
  async (query, offset) => {
    const wanted = plain(query);
    const found = items.filter(({ title, preview = '' }) => plain(`${title} ${preview}`).includes(wanted));
    const nextOffset = offset + PAGE_ITEMS;
    return { items: found.slice(offset, nextOffset), nextOffset: nextOffset < found.length ? nextOffset : null };
  };

interface State extends RecentPage {
  query: string;
  isLoading: boolean;
  error: string;
}

/** What a list of recent items shows. Only the latest load counts; the one before it is cancelled. */
export class RecentList extends Store<State> {
  /** Taken anew for every load. */
  load: RecentLoader;
  #cancel = () => {};

  constructor(load: RecentLoader) {
    super({ query: '', items: [], nextOffset: null, isLoading: false, error: '' });
    this.load = load;
  }

  /** Reads the first page, and shows what was there before until it comes. */
  open(): void {
    void this.#read(0);
  }

  close(): void {
    this.#cancel();
  }

  search(query: string): void {
    this.set({ query, items: [] });
    void this.#read(0);
  }

  more(): void {
    void this.#read(this.state.nextOffset ?? 0);
  }

  async #read(offset: number): Promise<void> {
    this.#cancel();
    const cancelled = new AbortController();
    const { signal } = cancelled;
    this.#cancel = () => cancelled.abort();
    this.set({ isLoading: true, error: '' });
    try {
      const { query } = this.state;
      if (query) await new Promise((resolve) => setTimeout(resolve, TYPING_MS));
      if (signal.aborted) return; // the user types on
      const { items, nextOffset } = await this.load(query, offset, signal);
      if (signal.aborted) return;
      this.set({ items: offset ? [...this.state.items, ...items] : items, nextOffset, isLoading: false });
    } catch (error) {
      if (!signal.aborted)
        this.set({ error: (error as Error).message || phrase('Could not load items.'), isLoading: false });
    }
  }
}
