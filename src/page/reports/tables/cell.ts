import type { PropsOf } from '../props-of.js';

export type Table = PropsOf<'DataTable'>;
export type Row = Table['rows'][number];
export type Cell = Row['values'][string];

/** How a value reads. */
export const cell = (value: Cell | undefined): string => (value == null ? '—' : String(value));

/** What a value is: the text "1" and the number 1 read alike, and differ. */
export const token = (value: Cell | undefined): string => JSON.stringify(value ?? null);
