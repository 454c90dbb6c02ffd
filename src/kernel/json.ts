import { hash } from 'node:crypto';
import { compareTexts } from './collation.js';

/** The value with the keys of every object in one fixed order, so that equal values give equal JSON. */
function canonical(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonical);
  if (typeof value !== 'object' || value === null) return value;
  const entries = Object.entries(value).sort(([left], [right]) => compareTexts(left, right));
  return Object.fromEntries(entries.map(([key, part]) => [key, canonical(part)]));
}

export const canonicalJson = (value: unknown): string => JSON.stringify(canonical(value));

const [QUOTE = 0, BACKSLASH = 0] = Buffer.from('"\\');

/** Where in the bytes of a JSON document the text ends whose first quotation mark stands at `start`. */
export function endOfText(bytes: Buffer, start: number): number {
  for (let end = bytes.indexOf(QUOTE, start + 1); end >= 0; end = bytes.indexOf(QUOTE, end + 1)) {
    let escapes = 0;
    while (bytes[end - 1 - escapes] === BACKSLASH) escapes++;
    if (escapes % 2 === 0) return end;
  }
  return bytes.length;
}

/** In lower-case hexadecimal digits. A text counts as its UTF-8 bytes. */
export const sha256 = (content: string | Uint8Array): string => hash('sha256', content);
