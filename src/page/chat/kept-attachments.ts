import type { Attachments, KeptDraft } from './store/drafts.js';

type Draft = Pick<KeptDraft, 'agentId' | 'sessionId'>;
type Kind = keyof Attachments;
type Item = Attachments[Kind][number];

interface Stored {
  /** Begins with its place, and ends with a number that rises. */
  readonly key: string;
  readonly item: Item;
}

const STORE = 'attachments';

/**
 * The images and files of drafts, which are too large for the storage that has the words. Each is stored by itself: the
 * window can close at any moment.
 */
export class KeptAttachments {
  #database: Promise<IDBDatabase> | undefined;
  #stored: readonly Stored[] = [];
  #number = Date.now();

  constructor(private readonly workspace: string) {}

  /** Undefined when they are gone. */
  async read(draft: Draft): Promise<Attachments | undefined> {
    const [draftImages, draftFiles] = await Promise.all([
      this.#read<'draftImages'>(this.#placeOf(draft, 'draftImages')),
      this.#read<'draftFiles'>(this.#placeOf(draft, 'draftFiles')),
    ]);
    return draftImages.length + draftFiles.length > 0 ? { draftImages, draftFiles } : undefined;
  }

  /** From now on the storage has the attachments of these drafts, and of those that are still to be read. */
  keep(drafts: readonly KeptDraft[]): void {
    const left = new Set(this.#stored);
    const keep = (place: string, item: Item): Stored => {
      const isSame = (stored: Stored) =>
        stored.key.startsWith(place) && stored.item.name === item.name && stored.item.data === item.data;
      const known = [...left].find(isSame);
      if (known) {
        left.delete(known);
        return known;
      }
      const key = `${place}${this.#number++}`;
      void this.#ask('readwrite', (store) => store.put(item, key));
      return { key, item };
    };
    this.#stored = drafts.flatMap((kept) => [
      ...kept.draft.draftImages.map((image) => keep(this.#placeOf(kept, 'draftImages'), image)),
      ...kept.draft.draftFiles.map((file) => keep(this.#placeOf(kept, 'draftFiles'), file)),
    ]);
    for (const { key } of left) void this.#ask('readwrite', (store) => store.delete(key));
  }

  #placeOf({ agentId, sessionId = '' }: Draft, kind: Kind): string {
    return JSON.stringify([this.workspace, agentId, sessionId, kind]);
  }

  async #read<Of extends Kind>(place: string): Promise<Attachments[Of]> {
    const all = IDBKeyRange.bound(place, `${place}~`);
    const [keys = [], items = []] = await Promise.all([
      this.#ask<string[]>('readonly', (store) => store.getAllKeys(all)),
      this.#ask<Item[]>('readonly', (store) => store.getAll(all)),
    ]);
    this.#stored = [
      ...this.#stored,
      ...items.flatMap((item, index) => (keys[index] ? { key: keys[index], item } : [])),
    ];
    return items as unknown as Attachments[Of];
  }

  /** Undefined when the storage is closed or full: then they last as long as the window. */
  async #ask<Answer>(
    mode: IDBTransactionMode,
    request: (store: IDBObjectStore) => IDBRequest,
  ): Promise<Answer | undefined> {
    try {
      this.#database ??= open();
      const database = await this.#database;
      return (await answerOf(request(database.transaction(STORE, mode).objectStore(STORE)))) as Answer;
    } catch {
      return undefined;
    }
  }
}

async function open(): Promise<IDBDatabase> {
  const request = indexedDB.open('chat-drafts', 1);
  request.onupgradeneeded = () => void request.result.createObjectStore(STORE);
  return answerOf(request);
}

const answerOf = <Answer>(request: IDBRequest<Answer>): Promise<Answer> =>
  new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result);
    request.onerror = () => reject(request.error);
  });
