import { randomUUID } from 'node:crypto';

/** A string, or a number outside of one. */
const tokens = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d[\d.eE+-]*/g;
const isRounded = (token: string) => /^-?\d{16,}$/.test(token) && !Number.isSafeInteger(Number(token));

/** Like `JSON.parse`, but a whole number that would lose digits becomes a bigint: services number their records so. */
export function parseExactly(text: string): unknown {
  const value: unknown = JSON.parse(text);
  const candidates = text.match(/-?\d{16,}/g) ?? [];
  if (!candidates.some(isRounded)) return value;
  const mark = randomUUID();
  const marked = text.replace(tokens, (token) => (isRounded(token) ? `"${mark}${token}"` : token));
  return JSON.parse(marked, (_key, part) =>
    typeof part === 'string' && part.startsWith(mark) ? BigInt(part.slice(mark.length)) : part,
  );
}

/** Like `JSON.stringify`, for values that `parseExactly` has given. */
export function writeExactly(value: unknown): string {
  try {
    return JSON.stringify(value);
  } catch (error) {
    if (!(error instanceof TypeError)) throw error; // which is what bigints cause
  }
  const mark = randomUUID();
  const text = JSON.stringify(value, (_key, part) => (typeof part === 'bigint' ? mark + part : part));
  return text.replaceAll(new RegExp(`"${mark}(-?\\d+)"`, 'g'), '$1');
}
