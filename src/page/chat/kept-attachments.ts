import { type Attachments, attachmentsOf, hasAttachments, type KeptDraft } from './store/drafts.js';

type Place = Pick<KeptDraft, 'agentId' | 'sessionId'>;

const STORE = 'attachments';

/** The images and files of drafts. They are too large for the storage that has the words. */
export class KeptAttachments {
  #database: Promise<IDBDatabase> | undefined;
  /** What is stored, by its key there. */
  readonly #stored = new Map<string, Attachments>();

  constructor(private readonly workspace: string) {}

  /** Undefined when they are gone. */
  async read(place: Place): Promise<Attachments | undefined> {
    const key = this.#keyOf(place);
    const found = await this.#ask<Attachments | undefined>('readonly', (store) => store.get(key));
    if (found) this.#stored.set(key, found);
    return found;
  }

  /** From now on it has those of these drafts, and of the drafts that are still to be read. */
  keep(drafts: readonly KeptDraft[]): void {
    const wanted = new Map(
      drafts.filter(({ draft }) => hasAttachments(draft)).map((kept) => [this.#keyOf(kept), kept]),
    );
    for (const key of [...this.#stored.keys()].filter((stored) => !wanted.has(stored))) {
      this.#stored.delete(key);
      void this.#ask('readwrite', (store) => store.delete(key));
    }
    for (const [key, { draft }] of wanted) {
      const stored = this.#stored.get(key);
      if (stored?.draftImages === draft.draftImages && stored.draftFiles === draft.draftFiles) continue;
      const attachments = attachmentsOf(draft);
      this.#stored.set(key, attachments);
      void this.#ask('readwrite', (store) => store.put(attachments, key));
    }
  }

  #keyOf({ agentId, sessionId = '' }: Place): string {
    return JSON.stringify([this.workspace, agentId, sessionId]);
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
