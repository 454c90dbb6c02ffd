import type { PropsOf } from '../props-of.js';
import { cell, type Row, token } from '../tables/cell.js';

export type Chart = PropsOf<'Chart'>;

/** Rows whose categories are all calendar dates stand in the order of time, all others in that of their source. */
export function chartRowsInOrder(rows: readonly Row[], category: string): readonly Row[] {
  const dayOf = ({ values }: Row) => String(values[category]);
  if (!rows.every(({ values }) => isDate(values[category]))) return rows;
  return rows.toSorted((left, right) => (dayOf(left) < dayOf(right) ? -1 : Number(dayOf(left) > dayOf(right))));
}

/** A day that exists, written like 2024-02-29. */
function isDate(value: unknown): boolean {
  if (typeof value !== 'string' || !/^\d{4}-\d\d-\d\d$/.test(value)) return false;
  const time = Date.parse(`${value}T00:00:00Z`);
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(value);
}

/** What a summary chart draws for one category. */
export interface Point {
  label: string;
  value: number;
}

/** Counts the rows of each category, or sums up their values, in the order in which the categories first occur. */
export function pointsOf(rows: readonly Row[], { category, aggregate, value = '' }: Chart): Point[] {
  const parts = new Map<string, { label: string; values: number[] }>();
  for (const { values } of rows) {
    const key = token(values[category]);
    const part = parts.get(key) ?? { label: cell(values[category]), values: [] };
    part.values.push(aggregate === 'count' ? 1 : Number(values[value]));
    parts.set(key, part);
  }
  return Array.from(parts.values(), ({ label, values }) => ({ label, value: sumOf(values) }));
}

/** As people add decimal numbers: 0.1 and 0.2 are 0.3. */
export function sumOf(values: readonly number[]): number {
  const decimals = values.reduce((most, value) => Math.max(most, decimalsOf(value)), 0);
  const sum = values.reduce((total, value) => total + value, 0);
  return Number(sum.toFixed(Math.min(decimals, 100)));
}

function decimalsOf(value: number): number {
  const [, digits = '', exponent = 0] = /(?:\.(\d+))?(?:e(.+))?$/.exec(String(value)) ?? [];
  return digits.length - Number(exponent);
}

/** From the lowest value to the highest, with zero between them or at one end. */
export function rangeOf(points: readonly Point[]) {
  const values = points.map(({ value }) => value);
  const [min, max] = [Math.min(0, ...values), Math.max(0, ...values)];
  return { min, max, scale: max - min || 1 };
}
