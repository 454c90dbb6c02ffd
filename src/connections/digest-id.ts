import { sha256 } from '../kernel/json.js';

/** A UUID that is the same wherever it is made from the same text. */
export function digestId(text: string): string {
  const digest = sha256(text);
  const part = (start: number, end: number) => digest.slice(start, end);
  return `${part(0, 8)}-${part(8, 12)}-4${part(13, 16)}-a${part(17, 20)}-${part(20, 32)}`;
}
