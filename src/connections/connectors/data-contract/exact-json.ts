import { randomUUID } from 'node:crypto';

/** A number with more digits than the language keeps: services number their records so, and count money. */
export class ExactNumber {
  readonly #digits: string;

  constructor(digits: string) {
    this.#digits = digits;
  }

  toString(): string {
    return this.#digits;
  }
}

/** A string, or a number outside of one. */
const tokens = /"[^"\\]*(?:\\.[^"\\]*)*"|-?\d[\d.eE+-]*/g;
/** Finds each number that could lose digits. Every other one is kept as it is. */
const longNumber = /[\d.]{16}|\d[eE][+-]?\d{3}/;

/** Like `JSON.parse`, but no number loses digits. */
export function parseExactly(text: string): unknown {
  const value: unknown = JSON.parse(text);
  if (!longNumber.test(text)) return value;
  const mark = randomUUID();
  const isLost = (token: string) =>
    !token.startsWith('"') && longNumber.test(token) && digitsOf(token) !== digitsOf(String(Number(token)));
  const marked = text.replace(tokens, (token) => (isLost(token) ? `"${mark}${token}"` : token));
  return JSON.parse(marked, (_key, part) =>
    typeof part === 'string' && part.startsWith(mark) ? new ExactNumber(part.slice(mark.length)) : part,
  );
}

/** Like `JSON.stringify`, for values that `parseExactly` has given. */
export function writeExactly(value: unknown): string {
  const mark = randomUUID();
  const text = JSON.stringify(value, (_key, part) => (part instanceof ExactNumber ? mark + part : part));
  return text.includes(mark) ? text.replaceAll(new RegExp(`"${mark}([^"]*)"`, 'g'), '$1') : text;
}

/** The digits of a number without the zeros around them, which say nothing. */
function digitsOf(number: string): string {
  const digits = number.replace(/^-|[eE].*$|\./g, '').replace(/^0+/, '');
  let end = digits.length;
  while (digits[end - 1] === '0') end--;
  return digits.slice(0, end);
}
