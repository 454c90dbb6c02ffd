import { isRecord, readJson } from '../contracts/json.js';
import { sha256 } from '../kernel/json.js';

/** A cursor that survives restarts: the place itself, readable, with what ties it to its request. */
export const encodeCursor = (place: object): string => Buffer.from(JSON.stringify(place)).toString('base64url');

/** What a cursor says; undefined for what is none. */
export function decodeCursor(cursor: string): Readonly<Record<string, unknown>> | undefined {
  const place = readJson(Buffer.from(cursor, 'base64url').toString());
  return isRecord(place) ? place : undefined;
}

const checksumOf = (scope: string, after: unknown): string => sha256(JSON.stringify([scope, after])).slice(0, 16);

/**
 * A cursor that shows whether a model has copied it with a mistake, which would skip a part without a word. `scope` is
 * a digest of the request to which it belongs.
 */
export const checkedCursor = (scope: string, after: string | number): string =>
  encodeCursor({ scope, after, checksum: checksumOf(scope, after) });

/** Where a checked cursor goes on; undefined when it is another one than was given, or of another request. */
export function checkedPlace(cursor: string, scope: string): unknown {
  const { scope: own, after, checksum } = decodeCursor(cursor) ?? {};
  return own === scope && checksum === checksumOf(scope, after) ? after : undefined;
}
