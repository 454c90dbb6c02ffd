import { chunks } from '../../kernel/group.js';

interface Block<Value> {
  readonly values: ReadonlyMap<string, Value>;
  /** The members of the block as JSON, each behind a comma. */
  readonly json: Buffer;
}

export type Change<Value> = readonly [key: string, value: Value | null];

export interface Revision {
  /** The JSON of all members, in pieces. */
  readonly json: readonly Buffer[];
  /** Makes the changes hold. */
  apply(): void;
}

/** Few enough to be written anew with each change, many enough to make few pieces. */
const BLOCK_SIZE = 64;

/**
 * The members of a large JSON object in the order in which their keys came. Their text is kept, so that a change costs
 * what it touches and not what is there.
 */
export class Entries<Value> {
  #blocks: readonly Block<Value>[] = [];
  readonly #homes = new Map<string, Block<Value>>();

  get size(): number {
    return this.#homes.size;
  }

  get(key: string): Value | undefined {
    return this.#homes.get(key)?.values.get(key);
  }

  *[Symbol.iterator](): Generator<[string, Value]> {
    for (const { values } of this.#blocks) yield* values;
  }

  /** What would be there with these changes; null takes a member out. A known key keeps its place, a new one comes last. */
  revise(changes: Iterable<Change<Value>>): Revision {
    const touched = new Map<Block<Value>, Map<string, Value>>();
    const added = new Map<string, Value>();
    for (const [key, value] of changes) {
      const home = this.#homes.get(key);
      const values = (home && touched.get(home)) ?? (home ? new Map(home.values) : added);
      if (home) touched.set(home, values);
      if (value === null) values.delete(key);
      else values.set(key, value);
    }

    const last = this.#blocks.at(-1);
    const open = last && last.values.size < BLOCK_SIZE ? last : undefined;
    const tail = [...((open && (touched.get(open) ?? open.values)) ?? []), ...added];
    if (open) touched.delete(open);
    const replaced = new Map([...touched].map(([block, values]) => [block, blockOf(values)]));
    const appended = chunks(tail, BLOCK_SIZE).map((members) => blockOf(new Map(members)));
    const blocks = this.#blocks
      .filter((block) => block !== open)
      .map((block) => replaced.get(block) ?? block)
      .concat(appended)
      .filter(({ values }) => values.size > 0);

    return {
      json: blocks.map(({ json }, index) => (index === 0 ? json.subarray(1) : json)),
      apply: () => {
        for (const block of [...replaced.keys(), ...(open ? [open] : [])]) {
          for (const key of block.values.keys()) this.#homes.delete(key);
        }
        for (const block of [...replaced.values(), ...appended]) {
          for (const key of block.values.keys()) this.#homes.set(key, block);
        }
        this.#blocks = blocks;
      },
    };
  }
}

function blockOf<Value>(values: ReadonlyMap<string, Value>): Block<Value> {
  const members = Array.from(values, ([key, value]) => `,${JSON.stringify(key)}:${JSON.stringify(value)}`);
  return { values, json: Buffer.from(members.join('')) };
}
