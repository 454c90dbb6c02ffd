import { checkedPlace, decodeCursor, encodeCursor } from '../cursor.js';
import { refused } from '../refusal.js';

/** `scope` is a digest of the request to which the cursor belongs. */
export const plainCursor = (scope: string, after: string | number): string => encodeCursor({ scope, after });

/** Undefined for the first page. */
export function placeIn(cursor: string | undefined, scope: string): string | number | undefined {
  if (!cursor) return undefined;
  const { scope: own, after } = decodeCursor(cursor) ?? {};
  if (own === scope && (typeof after === 'string' || typeof after === 'number')) return after;
  throw refused('Cursor does not match this query.');
}

/** The empty text, which comes before all others, for the first page. */
export function checkedPlaceIn(cursor: string | undefined, scope: string): string {
  if (cursor === undefined) return '';
  const after = checkedPlace(cursor, scope);
  if (typeof after === 'string') return after;
  throw refused(
    'Cursor is invalid or does not match this query. Copy nextCursor exactly, or restart without a cursor.',
  );
}
