import type { DatabasePageSchema } from '../../contracts/connections/database.js';
import { jsonBytes } from '../../contracts/request.js';
import { Held, PagePlaces, readCursor } from '../../kernel/held.js';
import { ConnectionReadError } from '../errors.js';
import { DatabaseError } from './database-error.js';

export const RESULT_LIFE_MS = 15 * 60_000;
/** The longest reply with one page. */
const MAX_DATABASE_PAGE_BYTES = 8_191;

export interface HeldResult {
  /** Who may read on. */
  readonly owner: string;
  /** The account as it was when the statement was accepted. */
  readonly revision: number;
  /** With all rows. */
  readonly page: DatabasePageSchema;
}

interface Readable extends HeldResult {
  readonly places: PagePlaces;
}

/** The results of the last minutes, handed out in pages. */
export class HeldResults {
  readonly #held = new Held<Readable>({
    count: 32,
    maxBytes: 16 * 2 ** 20,
    contentOf: ({ page }) => ({ content: page, bytes: jsonBytes(page) }),
    hasEnded: ({ page }) => Date.parse(page.expiresAt) <= this.now(),
    whileOpen: { isOpen: ({ places }) => places.isOpen, refuse: refuseMore },
  });

  constructor(private readonly now: () => number) {}

  has(queryId: string): boolean {
    return this.#held.find(queryId) !== undefined;
  }

  /** Refuses while all results are still being read. */
  requireRoom(): void {
    this.#held.makeRoom();
  }

  /** Keeps the result and gives its first page. */
  hold(result: HeldResult): DatabasePageSchema {
    const held = { ...result, places: new PagePlaces(result.page.queryId) };
    this.#held.hold(held, held.places.id);
    try {
      return pageAt(held, 0);
    } catch (error) {
      this.#held.forget((known) => known === held);
      throw error;
    }
  }

  /** `check` has to agree to the revision of the account. */
  read(connectionId: string, owner: string, cursor: string, check: (revision: number) => void): DatabasePageSchema {
    const place = readCursor(cursor);
    const held = this.#held.find(place.id);
    if (held?.owner !== owner || held.page.connectionId !== connectionId) throw new DatabaseError('result-unavailable');
    check(held.revision);
    if (!held.places.has(place.offset)) throw new DatabaseError('invalid-cursor');
    return pageAt(held, place.offset);
  }

  forget(isMeant: (held: HeldResult) => boolean): void {
    this.#held.forget(isMeant);
  }
}

function refuseMore(): never {
  throw new ConnectionReadError('read-capacity');
}

/** As many rows as fit beside the rest of the reply. */
function pageAt({ page, places }: Readable, offset: number): DatabasePageSchema {
  const withoutRows = jsonBytes({ ok: true, data: { ...page, rows: [], nextCursor: null } });
  let bytes = withoutRows - 'null'.length;
  let end = offset;
  for (const row of page.rows.slice(offset)) {
    bytes += jsonBytes(row) + (end > offset ? 1 : 0);
    if (bytes + jsonBytes(`${page.queryId}:${end + 1}`) > MAX_DATABASE_PAGE_BYTES) break;
    end += 1;
  }
  const isLast = end === page.rows.length;
  if ((end === offset && !isLast) || withoutRows > MAX_DATABASE_PAGE_BYTES) throw new ConnectionReadError('too-large');
  return { ...page, rows: page.rows.slice(offset, end), nextCursor: places.next(isLast ? null : end) };
}
