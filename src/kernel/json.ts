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

/** In lower-case hexadecimal digits. A text counts as its UTF-8 bytes. */
export const sha256 = (content: string | Uint8Array): string => hash('sha256', content);
