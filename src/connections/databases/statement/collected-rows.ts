import type { Cell, StatementResult } from './statement.js';

const MAX_BYTES = 2 * 2 ** 20;

const TOO_MUCH = Symbol();

/** Keeps the rows of a statement as long as there is room for them. */
export class CollectedRows implements StatementResult {
  columns: StatementResult['columns'] = [];
  readonly rows: Cell[][] = [];
  truncated = false;
  #bytes = 0;
  #arrived = 0;

  constructor(private readonly maxRows: number) {}

  /** For clients that get several rows at a time: what can find no room any more is not held until its row is added. */
  readonly unlessFull = (text: string): unknown => {
    this.#arrived += text.length;
    return this.#arrived > MAX_BYTES ? TOO_MUCH : text;
  };

  /** Whether the row was kept. After the first refusal there is nothing more to read. */
  add(values: readonly unknown[]): boolean {
    const row = this.rows.length < this.maxRows && !values.some(isHuge) ? values.map(cellOf) : undefined;
    const bytes = row ? Buffer.byteLength(JSON.stringify(row)) : Number.POSITIVE_INFINITY;
    if (!row || this.#bytes + bytes > MAX_BYTES) {
      this.truncated = true;
      return false;
    }
    this.#bytes += bytes;
    this.rows.push(row);
    return true;
  }
}

/** Nothing is made of what has no room in any case: its copies could fill the memory. */
const isHuge = (value: unknown): boolean =>
  value === TOO_MUCH || ((typeof value === 'string' || value instanceof Uint8Array) && value.length > MAX_BYTES);

function cellOf(value: unknown): Cell {
  if (value === null || value === undefined) return null;
  if (typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'bigint') return String(value);
  if (typeof value === 'number') return numberOf(value);
  if (value instanceof Uint8Array)
    return Buffer.from(value.buffer, value.byteOffset, value.byteLength).toString('base64');
  if (value instanceof Date) return value.toISOString();
  return JSON.stringify(value);
}

function numberOf(value: number): Cell {
  if (!Number.isFinite(value)) return String(value); // JSON has no infinity
  const isRounded = Number.isInteger(value) && !Number.isSafeInteger(value) && Math.abs(value) < 1e21;
  return isRounded ? String(BigInt(value)) : value; // JSON would fill its last digits with zeros
}
