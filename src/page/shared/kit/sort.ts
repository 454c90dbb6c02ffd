import { getUiLocale } from '../language/locale.js';

export interface Sort {
  /** The id of a column. */
  by: string | undefined;
  descending: boolean;
  /** The same column again turns the order round. */
  choose: (column: string) => void;
}

type Value = string | number | boolean | null | undefined;

/** Rows with equal values keep their order; those without one come last. */
export function sortRows<Row>(rows: readonly Row[], read: (row: Row) => Value, descending = false): Row[] {
  if (rows.length < 2) return [...rows]; // the first collator takes the browser ten milliseconds
  const { compare } = new Intl.Collator(getUiLocale(), { numeric: true });
  const sign = descending ? -1 : 1;
  return [...rows].sort((a, b) => {
    const [first, second] = [read(a) ?? null, read(b) ?? null];
    if (first === null || second === null) return Number(first === null) - Number(second === null);
    if (typeof first === 'string' && typeof second === 'string') return sign * compare(first, second);
    return sign * (Number(first) - Number(second));
  });
}
