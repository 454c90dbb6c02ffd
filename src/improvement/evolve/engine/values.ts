import { isRecord } from '../../../contracts/json.js';

/** Evidence comes in the form of whoever has written it. These read it as what it should be, and never fail. */

export const recordOf = (value: unknown): Readonly<Record<string, unknown>> => (isRecord(value) ? value : {});

export const recordsOf = (value: unknown): readonly Readonly<Record<string, unknown>>[] =>
  Array.isArray(value) ? value.map(recordOf) : [];

export function textOf(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === undefined || value === null ? '' : typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** Rounded to four places. What is no number stays none, and fails every comparison. */
export const scoreOf = (value: unknown): number => roundedRate(Number(value ?? 0));

export const roundedRate = (rate: number): number => Math.round(rate * 10_000) / 10_000;
