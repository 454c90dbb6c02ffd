import { randomUUID } from 'node:crypto';
import { JSON_PAYLOAD_BUDGET } from '../contracts/limits.js';
import { jsonBytes } from '../contracts/request.js';
import { sha256 } from './json.js';
import { cutText, type TextLimit } from './text.js';

/** Where a page ends: the offset of the next one, or null after the last. */
const position = (next: number, length: number) => ({
  nextOffset: next < length ? next : null,
  complete: next >= length,
});

/**
 * At most `limit` rows from `offset` on, as `show` presents them, fewer when their JSON would pass `maxBytes`. One row is
 * always on the page, however large, so that a reader gets on.
 */
export function listPage<Row, Shown>(
  rows: readonly Row[],
  { offset, limit, maxBytes = JSON_PAYLOAD_BUDGET }: { offset: number; limit: number; maxBytes?: number },
  show: (row: Row) => Shown,
): { items: Shown[]; nextOffset: number | null; complete: boolean } {
  const items: Shown[] = [];
  let bytes = 1; // the bracket before the first row; every row brings a comma or the closing bracket
  for (const row of rows.slice(offset, offset + limit)) {
    const item = show(row);
    bytes += jsonBytes(item) + 1;
    if (items.length > 0 && bytes > maxBytes) break;
    items.push(item);
  }
  return { items, ...position(offset + items.length, rows.length) };
}

/** The first rows of a list that comes in one piece, as many as `maxBytes` of JSON hold. */
export const firstRows = <Row>(rows: readonly Row[], maxBytes: number): Row[] =>
  listPage(rows, { offset: 0, limit: rows.length, maxBytes }, (row) => row).items;

/** The part of a long text from `offset` on that fits `limit`. Joined pages give the text. */
export function textPage(
  text: string,
  offset: number,
  limit: TextLimit,
): { content: string; nextOffset: number | null; complete: boolean } {
  const content = cutText(text, limit, offset);
  return { content, ...position(offset + content.length, text.length) };
}

/** Goes with every page of a text: a reader passes the hash back, and another one means that the text has changed. */
export const textIdentity = (text: string): { sha256: string; totalBytes: number } => ({
  sha256: sha256(text),
  totalBytes: Buffer.byteLength(text),
});

/** What places hold on to, such as a long list. Several may lead into the same. */
export interface Holding<Place> {
  readonly maxBytes: number;
  /** About as many as it takes in memory. */
  contentOf(place: Place): { readonly content: object; readonly bytes: number };
}

/**
 * Cursors for readings that are frozen when they begin. The same place, field by field, keeps its cursor; beyond
 * `capacity`, or when they hold too much, the oldest cursors end.
 */
export class CursorTable<Place extends object> {
  readonly #places = new Map<string, Place>();

  constructor(
    private readonly capacity = 2_048,
    private readonly holding?: Holding<Place>,
  ) {}

  issue(place: Place): string {
    for (const [cursor, held] of this.#places) if (sameFields(held, place)) return cursor;
    const cursor = randomUUID();
    this.#places.set(cursor, place);
    const [oldest] = this.#places.keys();
    if (oldest !== undefined && this.#places.size > this.capacity) this.#places.delete(oldest);
    if (this.holding) this.#makeRoom(this.holding);
    return cursor;
  }

  #makeRoom({ maxBytes, contentOf }: Holding<Place>): void {
    const held = new Set<object>();
    let sum = 0;
    for (const [cursor, place] of [...this.#places].reverse()) {
      const { content, bytes } = contentOf(place);
      if (!held.has(content)) sum += bytes;
      held.add(content);
      if (sum > maxBytes && held.size > 1) this.#places.delete(cursor);
    }
  }

  find(cursor: string): Place | undefined {
    return this.#places.get(cursor);
  }

  /** Ends the cursors of the places that match; without a test, all of them. */
  forget(matches: (place: Place) => boolean = () => true): void {
    for (const [cursor, place] of this.#places) if (matches(place)) this.#places.delete(cursor);
  }
}

/** Asked of thousands of places for each page, so it makes no lists of them. */
function sameFields(left: object, right: object): boolean {
  for (const field in left) if (!Object.is(Reflect.get(left, field), Reflect.get(right, field))) return false;
  return Object.keys(left).length === Object.keys(right).length;
}
