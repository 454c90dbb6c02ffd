import { randomUUID } from 'node:crypto';

interface Content {
  readonly content: object;
  readonly bytes: number;
}

/** How much is held, and what goes when that becomes too much. */
export interface HoldingLimits<Value> {
  readonly count?: number;
  readonly maxBytes?: number;
  /** What a value keeps in memory, and about how many bytes that takes. Several may lead into the same long list. */
  readonly contentOf?: (value: Value) => Content;
  /** Asked whenever somebody looks: an ended value is gone. */
  readonly hasEnded?: (value: Value) => boolean;
  /** The oldest make room. With this, what somebody still reads stays, and `refuse` tells that no room is left. */
  readonly whileOpen?: { isOpen(value: Value): boolean; refuse(): never };
}

/**
 * What is read in pages, held as it was when the reading began: results, or places in them. It is asked for by an id,
 * which is a cursor or a part of one, and which nobody can guess.
 */
export class Held<Value extends object> {
  /** The oldest first. */
  readonly #values = new Map<string, Content & { readonly value: Value }>();

  constructor(private readonly limits: HoldingLimits<Value> = {}) {}

  /** The same value, field by field, keeps its id. */
  hold(value: Value, id: string = randomUUID()): string {
    for (const [known, held] of this.#values) if (sameFields(held.value, value)) return known;
    const content = this.limits.contentOf?.(value) ?? { content: value, bytes: 0 };
    this.makeRoom(content);
    this.#values.set(id, { value, ...content });
    return id;
  }

  /** For one more value. Worth asking before a long question whose answer could not be held. */
  makeRoom({ content, bytes }: Content = { content: {}, bytes: 1 }): void {
    const { count = 2_048, maxBytes = Number.POSITIVE_INFINITY, whileOpen } = this.limits;
    this.#forgetEnded();
    const newest = [...this.#values].reverse();
    const isOpen = (value: Value) => whileOpen?.isOpen(value) ?? false;
    const contents = new Set([content]);
    let values = 1;
    let sum = bytes;
    for (const [id, held] of new Map([...newest.filter(([, { value }]) => isOpen(value)), ...newest])) {
      if (!contents.has(held.content)) sum += held.bytes;
      contents.add(held.content);
      values++;
      if (values <= count && (sum <= maxBytes || contents.size === 1)) continue;
      if (isOpen(held.value)) whileOpen?.refuse();
      this.#values.delete(id);
    }
  }

  find(id: string): Value | undefined {
    this.#forgetEnded();
    return this.#values.get(id)?.value;
  }

  /** The oldest first. */
  values(): Value[] {
    this.#forgetEnded();
    return [...this.#values.values()].map(({ value }) => value);
  }

  /** Without a test, everything. */
  forget(isMeant: (value: Value) => boolean = () => true): void {
    for (const [id, { value }] of this.#values) if (isMeant(value)) this.#values.delete(id);
  }

  #forgetEnded(): void {
    if (this.limits.hasEnded) this.forget(this.limits.hasEnded);
  }
}

/** Where the pages of one held result begin. Its cursors are made of its id and such a place. */
export class PagePlaces {
  readonly #offsets = new Set([0]);
  /** A page was promised that nobody has fetched yet. */
  isOpen = true;

  constructor(readonly id: string = randomUUID()) {}

  /** Only what a cursor has named can be asked for. */
  has(offset: number): boolean {
    return this.#offsets.has(offset);
  }

  /** The cursor of the next page, which begins at `offset`; null after the last one. */
  next(offset: number | null): string | null {
    this.isOpen = offset !== null;
    if (offset === null) return null;
    this.#offsets.add(offset);
    return `${this.id}:${offset}`;
  }
}

/** What a cursor of `PagePlaces` says; of anything else, an id that nothing has. */
export function readCursor(cursor: string): { id: string; offset: number } {
  const [, id = '', offset] = /^([0-9a-f-]{36}):(\d+)$/i.exec(cursor) ?? [];
  return { id, offset: Number(offset) };
}

/** Asked of thousands of places for each page, so it makes no lists of them. */
function sameFields(left: object, right: object): boolean {
  for (const field in left) if (!Object.is(Reflect.get(left, field), Reflect.get(right, field))) return false;
  return Object.keys(left).length === Object.keys(right).length;
}
