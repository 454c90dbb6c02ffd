import type { Row } from '../tables/cell.js';
import type { Chart } from './chart-rows.js';

/** One value of a series, from where it starts to where it ends. */
export interface Entry {
  value: number;
  base: number;
  top: number;
}
export type Domain = readonly [low: number, high: number];

export interface Geometry {
  /** For each series, one entry for each row; nothing where data is missing. */
  layers: readonly (readonly (Entry | undefined)[])[];
  left: Domain;
  right: Domain;
}

export function chartGeometry({ series = [], stacked, ohlc }: Chart, rows: readonly Row[]): Geometry {
  const totals = rows.map(() => ({ up: 0, down: 0 }));
  const layers = series.map(({ value: column }) =>
    rows.map(({ values }, row) => {
      const value = values[column];
      const total = totals[row];
      if (typeof value !== 'number' || !total) return undefined;
      const side = value >= 0 ? 'up' : 'down';
      const base = stacked ? total[side] : 0;
      total[side] += value;
      return { value, base, top: base + value };
    }),
  );
  const domainOf = (side: 'left' | 'right') => {
    const found = series.flatMap(({ kind, axis = 'left' }, index) => {
      const entries = (axis === side && layers[index]) || [];
      return entries.flatMap((entry) => (entry ? (kind === 'line' ? entry.top : [entry.top, entry.base]) : []));
    });
    const prices = side === 'left' && ohlc ? rows.flatMap(({ values }) => [values[ohlc.low], values[ohlc.high]]) : [];
    return domainAround([...found, ...prices.map(Number)]);
  };
  return { layers, left: domainOf('left'), right: domainOf('right') };
}

function domainAround(values: readonly number[]): Domain {
  if (values.length === 0) return [0, 1];
  const [low, high] = [Math.min(...values), Math.max(...values)];
  const margin = low === high ? Math.max(Math.abs(low) * 0.05, 1) : 0;
  return [low - margin, high + margin];
}
