/** A cursor that survives restarts: the place itself, readable, with what ties it to its request. */
export const encodeCursor = (place: object): string => Buffer.from(JSON.stringify(place)).toString('base64url');

/** Undefined for what is none. */
export function decodeCursor(cursor: string): Readonly<Record<string, unknown>> | undefined {
  try {
    const place: unknown = JSON.parse(Buffer.from(cursor, 'base64url').toString());
    return typeof place === 'object' && place !== null ? { ...place } : undefined;
  } catch {
    return undefined;
  }
}
