import type { DatabasePageSchema } from '../../contracts/connections/database.js';
import { jsonBytes } from '../../contracts/request.js';
import { ConnectionReadError } from '../errors.js';
import { DatabaseError } from './database-error.js';

const MAX_RESULTS = 32;
const MAX_HELD_BYTES = 16 * 2 ** 20;
export const RESULT_LIFE_MS = 15 * 60_000;
/** For the whole reply with one page. */
const MAX_DATABASE_PAGE_BYTES = 8_191;

export interface HeldResult {
  /** Who may read on. */
  readonly owner: string;
  /** The account as it was when the statement was accepted. */
  readonly revision: number;
  /** With all rows. */
  readonly page: DatabasePageSchema;
}

interface Held extends HeldResult {
  /** The rows with which the pages begin that were offered so far. */
  readonly offsets: Set<number>;
  readonly bytes: number;
  readonly expiresAt: number;
  /** Nobody is waiting for another page. */
  isRead: boolean;
}

/** The results of the last minutes, handed out in pages. */
export class HeldResults {
  readonly #held = new Map<string, Held>();

  constructor(private readonly now: () => number) {}

  has(queryId: string): boolean {
    this.#forgetExpired();
    return this.#held.has(queryId);
  }

  /** What has been read to its end makes room, the oldest first. */
  requireRoom(bytes = 1): void {
    this.#forgetExpired();
    for (let held = [...this.#held.values()]; isFull(held, bytes); held = [...this.#held.values()]) {
      const oldest = held.find(({ isRead }) => isRead);
      if (!oldest) throw new ConnectionReadError('read-capacity');
      this.#held.delete(oldest.page.queryId);
    }
  }

  /** Keeps the result and gives its first page. */
  hold(result: HeldResult): DatabasePageSchema {
    const { page } = result;
    const bytes = jsonBytes(page);
    this.requireRoom(bytes);
    const held = { ...result, offsets: new Set([0]), bytes, expiresAt: Date.parse(page.expiresAt), isRead: false };
    this.#held.set(page.queryId, held);
    try {
      return pageAt(held, 0);
    } catch (error) {
      this.#held.delete(page.queryId);
      throw error;
    }
  }

  /** `check` has to agree to the revision of the account. */
  read(connectionId: string, owner: string, cursor: string, check: (revision: number) => void): DatabasePageSchema {
    this.#forgetExpired();
    const [, queryId = '', offset] = /^([0-9a-f-]{36}):(\d+)$/i.exec(cursor) ?? [];
    const held = this.#held.get(queryId);
    if (!held || held.owner !== owner || held.page.connectionId !== connectionId) {
      throw new DatabaseError('result-unavailable');
    }
    check(held.revision);
    if (!held.offsets.has(Number(offset))) throw new DatabaseError('invalid-cursor');
    return pageAt(held, Number(offset));
  }

  forget(isMeant: (held: HeldResult) => boolean): void {
    for (const [queryId, held] of this.#held) if (isMeant(held)) this.#held.delete(queryId);
  }

  #forgetExpired(): void {
    const now = this.now();
    for (const [queryId, { expiresAt }] of this.#held) if (expiresAt <= now) this.#held.delete(queryId);
  }
}

const isFull = (held: readonly Held[], more: number): boolean =>
  held.length >= MAX_RESULTS || held.reduce((sum, { bytes }) => sum + bytes, more) > MAX_HELD_BYTES;

/** As many rows as fit beside the rest of the reply. */
function pageAt(held: Held, offset: number): DatabasePageSchema {
  const { page, offsets } = held;
  const cursorAt = (row: number) => `${page.queryId}:${row}`;
  const withoutRows = jsonBytes({ ok: true, data: { ...page, rows: [], nextCursor: null } });
  let bytes = withoutRows - 'null'.length;
  let end = offset;
  for (const row of page.rows.slice(offset)) {
    bytes += jsonBytes(row) + (end > offset ? 1 : 0);
    if (bytes + jsonBytes(cursorAt(end + 1)) > MAX_DATABASE_PAGE_BYTES) break;
    end += 1;
  }
  const isLast = end === page.rows.length;
  if ((end === offset && !isLast) || withoutRows > MAX_DATABASE_PAGE_BYTES) throw new ConnectionReadError('too-large');
  if (!isLast) offsets.add(end);
  held.isRead = isLast;
  return { ...page, rows: page.rows.slice(offset, end), nextCursor: isLast ? null : cursorAt(end) };
}
