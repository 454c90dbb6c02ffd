import { isUtf8 } from 'node:buffer';

const codeOf = (character: string): number => character.charCodeAt(0);
const [quote, backslash, comma, colon] = [codeOf('"'), codeOf('\\'), codeOf(','), codeOf(':')];
const [openObject, closeObject, openList, closeList] = [codeOf('{'), codeOf('}'), codeOf('['), codeOf(']')];
const blanks: ReadonlySet<number | undefined> = new Set([' ', '\t', '\r', '\n'].map(codeOf));

/**
 * Reads JSON piece by piece, with the members of objects in the order in which they are written: `JSON.parse` would put a
 * key such as "10" first.
 */
export class JsonMembers {
  #at: number;

  constructor(private readonly bytes: Buffer) {
    this.#at = bytes.subarray(0, 3).equals(Buffer.from('\ufeff')) ? 3 : 0;
  }

  /** The keys of the object that stands here. Each value must have been read, with `value` or `keys`, before the next. */
  *keys(): Generator<string> {
    this.#take(openObject);
    if (this.#next() === closeObject) return this.#take(closeObject);
    for (;;) {
      const key = this.value();
      if (typeof key !== 'string') throw this.#unexpected();
      this.#take(colon);
      yield key;
      if (this.#next() === closeObject) return this.#take(closeObject);
      this.#take(comma);
    }
  }

  /** The object, list or text that stands here. */
  value(): unknown {
    this.#next();
    const start = this.#at;
    this.#skip();
    const text = this.bytes.subarray(start, this.#at);
    if (!isUtf8(text)) throw new SyntaxError(`No UTF-8 text from position ${start} on.`);
    return JSON.parse(text.toString());
  }

  /** Nothing may follow. */
  end(): void {
    if (this.#next() !== undefined) throw this.#unexpected();
  }

  /** Goes past one value. Whether it is a sound one, `JSON.parse` tells. */
  #skip(): void {
    let depth = 0;
    do {
      const byte = this.bytes[this.#at];
      if (byte === quote) this.#toClosingQuote();
      else if (byte === openObject || byte === openList) depth++;
      else if (byte === closeObject || byte === closeList) depth--;
      this.#at++;
    } while (depth > 0 && this.#at < this.bytes.length);
  }

  #toClosingQuote(): void {
    do this.#at = this.bytes.indexOf(quote, this.#at + 1);
    while (this.#at > 0 && this.#isEscaped());
    if (this.#at < 0) this.#at = this.bytes.length;
  }

  #isEscaped(): boolean {
    let first = this.#at;
    while (this.bytes[first - 1] === backslash) first--;
    return (this.#at - first) % 2 === 1;
  }

  /** The next byte that is no blank; undefined at the end. */
  #next(): number | undefined {
    while (blanks.has(this.bytes[this.#at])) this.#at++;
    return this.bytes[this.#at];
  }

  #take(byte: number): void {
    if (this.#next() !== byte) throw this.#unexpected();
    this.#at++;
  }

  #unexpected(): SyntaxError {
    const found = this.bytes.toString('latin1', this.#at, this.#at + 1) || 'end';
    return new SyntaxError(`Unexpected ${found} at position ${this.#at}.`);
  }
}
