import type {
  ConnectionReadResultSchema,
  ConnectionReadSchema,
  ConnectionResultSchema,
} from '../../contracts/connections/reads.js';
import { fitsBorder } from '../../contracts/request.js';
import { Held, PagePlaces, readCursor } from '../../kernel/held.js';
import { sha256 } from '../../kernel/json.js';
import { textPage } from '../../kernel/pages.js';
import type { Accounts } from '../accounts/accounts.js';
import type { ReadResults } from '../consent/authorized-reads.js';
import { ConnectionReadError } from '../errors.js';
import type { ReadValue } from '../outside-adapters.js';
import { Patience } from '../patience.js';
import type { AccountReader } from './readers.js';

const KEPT_MS = 300_000;
const MAX_KEPT = 32;
const MAX_KEPT_BYTES = 16 * 2 ** 20;
const MAX_BYTES = 8 * 2 ** 20;
/** Reads at a time, for all and for each owner. Of an owner, results that are not read to their end count as well. */
const MAX_OPEN = 4;
/** The rest of a reply is for what stands around the content. Its two quotes do not count. */
const PAGE = { jsonBytes: 27_648 + 2 };

/** What one read has given, for as long as its pages can be had. */
interface Snapshot {
  readonly connectionId: string;
  readonly owner: string;
  readonly requestKey: string;
  readonly value: ReadValue;
  readonly expires: number;
  readonly places: PagePlaces;
  /** The service has been changed since. What is being read stays as it is, but the same question is asked anew. */
  isOutdated: boolean;
}

/** Keeps what was read of accounts for a few minutes, and hands it out page by page to who has read it. */
export class ConnectionResults implements ReadResults {
  readonly #snapshots = new Held<Snapshot>({
    count: MAX_KEPT,
    maxBytes: MAX_KEPT_BYTES,
    contentOf: ({ value }) => ({ content: value, bytes: Buffer.byteLength(value.content) }),
    hasEnded: ({ expires }) => expires <= this.now(),
    whileOpen: { isOpen: ({ places }) => places.isOpen, refuse: refuseMore },
  });
  readonly #reading = new Set<{ readonly owner: string; readonly work: Promise<ReadValue> }>();

  constructor(
    private readonly readers: AccountReader,
    private readonly accounts: Pick<Accounts, 'get'>,
    private readonly now: () => number = Date.now,
  ) {}

  /** The same request again is answered from what is there, as long as the account is the same. */
  async read(
    request: ConnectionReadSchema,
    signal?: AbortSignal,
    owner = 'local',
  ): Promise<ConnectionReadResultSchema> {
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    const requestKey = sha256(JSON.stringify(request));
    const known = this.#snapshots
      .values()
      .find((snapshot) => snapshot.owner === owner && snapshot.requestKey === requestKey && !snapshot.isOutdated);
    if (known?.value.revision === this.accounts.get(request.id).revision) return this.#page(known, 0);
    this.#snapshots.forget((snapshot) => snapshot === known);

    const snapshot = await this.#fetch({ owner, requestKey }, request, signal);
    return this.#page(snapshot, 0).catch((error) => {
      this.#snapshots.forget((held) => held === snapshot); // nobody knows its cursors, so it would only take up a place
      throw error;
    });
  }

  async result({ id, cursor }: ConnectionResultSchema, owner = 'local'): Promise<ConnectionReadResultSchema> {
    const place = readCursor(cursor);
    const snapshot = this.#snapshots.find(place.id);
    if (snapshot?.connectionId !== id || snapshot.owner !== owner) throw new ConnectionReadError('not-found');
    return this.#page(snapshot, place.offset);
  }

  /** Something was changed with the account. */
  outdate(connectionId: string): void {
    for (const snapshot of this.#snapshots.values()) snapshot.isOutdated ||= snapshot.connectionId === connectionId;
  }

  clearOwner(owner: string): void {
    this.#snapshots.forget((snapshot) => snapshot.owner === owner);
  }

  async #fetch(
    read: Pick<Snapshot, 'owner' | 'requestKey'>,
    request: ConnectionReadSchema,
    signal: AbortSignal | undefined,
  ): Promise<Snapshot> {
    const { owner } = read;
    const isFull = () => this.#reading.size >= MAX_OPEN;
    const patience = new Patience({ signal });
    while (isFull() && this.#openOf(owner) < MAX_OPEN && !patience.isOver) {
      await patience.forOneOf([...this.#reading].map(({ work }) => work));
    }
    patience.release();
    if (signal?.aborted) throw new ConnectionReadError('cancelled');
    if (isFull() || this.#openOf(owner) >= MAX_OPEN) refuseMore();
    const reading = { owner, work: this.readers.read(request, signal) };
    this.#reading.add(reading);
    try {
      const value = await reading.work;
      if (signal?.aborted) throw new ConnectionReadError('cancelled');
      return this.#keep({ ...read, connectionId: request.id, value });
    } finally {
      this.#reading.delete(reading);
    }
  }

  #openOf(owner: string): number {
    const unfinished = this.#snapshots
      .values()
      .filter((snapshot) => snapshot.owner === owner && snapshot.places.isOpen);
    return unfinished.length + [...this.#reading].filter((reading) => reading.owner === owner).length;
  }

  #keep(read: Pick<Snapshot, 'connectionId' | 'owner' | 'requestKey' | 'value'>): Snapshot {
    if (Buffer.byteLength(read.value.content) > MAX_BYTES) throw new ConnectionReadError('too-large');
    const places = new PagePlaces();
    const snapshot = { ...read, expires: this.now() + KEPT_MS, places, isOutdated: false };
    this.#snapshots.hold(snapshot, places.id);
    return snapshot;
  }

  async #page(snapshot: Snapshot, offset: number): Promise<ConnectionReadResultSchema> {
    const { connectionId, owner, value, expires, places } = snapshot;
    const { action, content, source, fetchedAt, format, nextPageToken } = value;
    await this.readers.assert(connectionId, action, value.revision);
    if (!places.has(offset)) throw new ConnectionReadError('invalid-response');

    const page = textPage(content, offset, PAGE);
    if (!page.complete && !places.isOpen && this.#openOf(owner) >= MAX_OPEN) refuseMore();
    const nextCursor = places.next(page.nextOffset);
    const data: ConnectionReadResultSchema = {
      connectionId,
      action,
      source,
      fetchedAt,
      format,
      content: page.content,
      nextCursor,
      nextPageToken,
      completeness: page.complete ? completenessOf(value) : 'more-content',
      expiresAt: new Date(expires).toISOString(),
    };
    if (!fitsBorder({ ok: true, data })) throw new ConnectionReadError('too-large');
    return data;
  }
}

function refuseMore(): never {
  throw new ConnectionReadError('read-capacity');
}

const completenessOf = ({ partial, nextPageToken }: ReadValue): ConnectionReadResultSchema['completeness'] =>
  partial ? 'partial' : nextPageToken === null ? 'complete' : 'more-results';
