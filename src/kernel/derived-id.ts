import { sha256 } from './json.js';

/** The same UUID for the same text, so that repeated work finds what it has made before. */
export function derivedId(text: string): string {
  const digits = sha256(text);
  const part = (from: number, to: number) => digits.slice(from - 1, to);
  return `${part(1, 8)}-${part(9, 12)}-4${part(14, 16)}-a${part(18, 20)}-${part(21, 32)}`;
}
