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
