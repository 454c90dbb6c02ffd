import { randomUUID } from 'node:crypto';
import type {
  ConnectionReadResultSchema,
  ConnectionReadSchema,
  ConnectionResultSchema,
} from '../../contracts/connections/reads.js';
import { fitsBorder } from '../../contracts/request.js';
import { sha256 } from '../../kernel/json.js';
import { textPage } from '../../kernel/pages.js';
import type { Accounts } from '../accounts/accounts.js';
import type { ReadResults } from '../consent/authorized-reads.js';
import { ConnectionReadError } from '../errors.js';
import type { ReadValue } from '../outside-adapters.js';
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
  readonly id: string;
  readonly connectionId: string;
  readonly owner: string;
  readonly requestKey: string;
  readonly value: ReadValue;
  readonly bytes: number;
  readonly expires: number;
  /** Where the pages begin that its cursors have named. */
  readonly offsets: Set<number>;
  isComplete: boolean;
  /** The service has been changed since. What is being read stays as it is, but the same question is asked anew. */
  isOutdated: boolean;
}

/** Keeps what was read of accounts for a few minutes, and hands it out page by page to who has read it. */
export class ConnectionResults implements ReadResults {
  /** The oldest first. */
  readonly #snapshots = new Map<string, Snapshot>();
  /** The owners of the reads that are under way. */
  readonly #reading: string[] = [];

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
    const known = this.#kept().find(
      (snapshot) => snapshot.owner === owner && snapshot.requestKey === requestKey && !snapshot.isOutdated,
    );
    if (known?.value.revision === this.accounts.get(request.id).revision) return this.#page(known, 0);
    if (known) this.#snapshots.delete(known.id);

    const snapshot = await this.#fetch({ owner, requestKey }, request, signal);
    return this.#page(snapshot, 0).catch((error) => {
      this.#snapshots.delete(snapshot.id); // nobody knows its cursors, so it would only take up a place
      throw error;
    });
  }

  async result({ id, cursor }: ConnectionResultSchema, owner = 'local'): Promise<ConnectionReadResultSchema> {
    const [, name, offset] = /^([0-9a-f-]{36}):(0|[1-9]\d*)$/.exec(cursor) ?? [];
    const snapshot = this.#kept().find((kept) => kept.id === name);
    if (snapshot?.connectionId !== id || snapshot.owner !== owner) throw new ConnectionReadError('not-found');
    return this.#page(snapshot, Number(offset));
  }

  /** Something was changed with the account. */
  outdate(connectionId: string): void {
    for (const snapshot of this.#snapshots.values()) snapshot.isOutdated ||= snapshot.connectionId === connectionId;
  }

  clearOwner(owner: string): void {
    for (const snapshot of this.#snapshots.values()) {
      if (snapshot.owner === owner) this.#snapshots.delete(snapshot.id);
    }
  }

  async #fetch(
    read: Pick<Snapshot, 'owner' | 'requestKey'>,
    request: ConnectionReadSchema,
    signal: AbortSignal | undefined,
  ): Promise<Snapshot> {
    const { owner } = read;
    if (this.#openOf(owner) >= MAX_OPEN || this.#reading.length >= MAX_OPEN) {
      throw new ConnectionReadError('read-capacity');
    }
    this.#reading.push(owner);
    try {
      const value = await this.readers.read(request, signal);
      if (signal?.aborted) throw new ConnectionReadError('cancelled');
      return this.#keep({ ...read, connectionId: request.id, value });
    } finally {
      this.#reading.splice(this.#reading.indexOf(owner), 1);
    }
  }

  #kept(): Snapshot[] {
    for (const { id, expires } of this.#snapshots.values()) if (expires <= this.now()) this.#snapshots.delete(id);
    return [...this.#snapshots.values()];
  }

  #openOf(owner: string): number {
    const unfinished = this.#kept().filter((snapshot) => snapshot.owner === owner && !snapshot.isComplete);
    return unfinished.length + this.#reading.filter((reader) => reader === owner).length;
  }

  /** What has been read to its end makes room, the oldest first. */
  #keep(read: Pick<Snapshot, 'connectionId' | 'owner' | 'requestKey' | 'value'>): Snapshot {
    const bytes = Buffer.byteLength(read.value.content);
    if (bytes > MAX_BYTES) throw new ConnectionReadError('too-large');
    for (let kept = this.#kept(); isFull(kept, bytes); kept = this.#kept()) {
      const oldest = kept.find(({ isComplete }) => isComplete);
      if (!oldest) throw new ConnectionReadError('read-capacity');
      this.#snapshots.delete(oldest.id);
    }
    const mutable = { offsets: new Set([0]), isComplete: false, isOutdated: false };
    const snapshot = { id: randomUUID(), ...read, bytes, expires: this.now() + KEPT_MS, ...mutable };
    this.#snapshots.set(snapshot.id, snapshot);
    return snapshot;
  }

  async #page(snapshot: Snapshot, offset: number): Promise<ConnectionReadResultSchema> {
    const { id, connectionId, owner, value, expires, offsets } = snapshot;
    const { action, content, source, fetchedAt, format, nextPageToken } = value;
    await this.readers.assert(connectionId, action, value.revision);
    if (!offsets.has(offset)) throw new ConnectionReadError('invalid-response');

    const page = textPage(content, offset, PAGE);
    const { nextOffset } = page;
    if (nextOffset !== null) {
      if (snapshot.isComplete && this.#openOf(owner) >= MAX_OPEN) throw new ConnectionReadError('read-capacity');
      offsets.add(nextOffset);
    }
    snapshot.isComplete = nextOffset === null;
    const data: ConnectionReadResultSchema = {
      ...{ connectionId, action, source, fetchedAt, format },
      content: page.content,
      nextCursor: nextOffset === null ? null : `${id}:${nextOffset}`,
      nextPageToken,
      completeness: nextOffset === null ? completenessOf(value) : 'more-content',
      expiresAt: new Date(expires).toISOString(),
    };
    if (!fitsBorder({ ok: true, data })) throw new ConnectionReadError('too-large');
    return data;
  }
}

const isFull = (kept: readonly Snapshot[], more: number): boolean =>
  kept.length >= MAX_KEPT || kept.reduce((sum, { bytes }) => sum + bytes, more) > MAX_KEPT_BYTES;

const completenessOf = ({ partial, nextPageToken }: ReadValue): ConnectionReadResultSchema['completeness'] =>
  partial ? 'partial' : nextPageToken === null ? 'complete' : 'more-results';
