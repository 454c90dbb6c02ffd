import type { Row } from '../tables/cell.js';
import { textWidth } from '../text-width.js';
import type { Domain, Entry } from './chart-geometry.js';
import type { Chart } from './chart-rows.js';

export const top = 45;
export const bottom = 265;
const SIDE = 90;
const VOLUME_BOTTOM = 370;
const USUAL_WIDTH = 760;

const calendar = /^\d{4}(-(0[1-9]|1[0-2])(-(0[1-9]|[12]\d|3[01]))?|[ -]Q[1-4])?$/;

export interface Label {
  row: number;
  /** One, or two where one would run into its neighbour. */
  lines: string[];
  full: string;
  isLower: boolean;
}

export type Layout = ReturnType<typeof chartLayout>;

/** Where everything stands in the box of the drawing. Where it cannot be scrolled, not every category has its name. */
export function chartLayout({ category, ohlc, series = [], stacked }: Chart, rows: readonly Row[], isFixed = false) {
  const names = rows.map(({ values }) => String(values[category]));
  const isDense = !isFixed && rows.length > 6 && !names.every((name) => calendar.test(name));
  const width = isDense ? Math.max(USUAL_WIDTH, 2 * SIDE + rows.length * widest(names)) : USUAL_WIDTH;
  const baseline = ohlc?.volume === undefined ? bottom : VOLUME_BOTTOM;
  const step = (width - 2 * SIDE) / Math.max(rows.length, 1);
  const bars = stacked ? 1 : Math.max(1, series.filter(({ kind }) => kind === 'bar').length);
  return {
    isDense,
    width,
    height: baseline + 60,
    x0: SIDE,
    x1: width - SIDE,
    baseline,
    step,
    barWidth: Math.max(0.1, (step * 0.7) / bars),
    x: (row: number) => SIDE + step * (row + 0.5),
    labels: labelsOf(names, isDense, step),
  };
}

export const yIn =
  ([low, high]: Domain) =>
  (value: number): number =>
    bottom - ((value - low) / (high - low)) * (bottom - top);

export const ticksOf = ([low, high]: Domain): number[] =>
  [0, 1, 2, 3, 4].map((part) => low + ((high - low) * part) / 4);

const short = (name: string): string =>
  name.length > 18 ? `${name.slice(0, 17).replace(/[\ud800-\udbff]$/, '')}…` : name; // half a character would be none

const widest = (names: readonly string[]): number => Math.max(64, ...names.map((name) => textWidth(short(name)) + 16));

/** All names where there is room; else a few, and always the last, which stands lower than its neighbour. */
function labelsOf(names: readonly string[], isDense: boolean, step: number): Label[] {
  const every = isDense ? 1 : Math.max(1, Math.ceil(names.length / 6));
  const last = names.length - 1;
  return names.flatMap((full, row) => {
    if (row % every !== 0 && row !== last) return [];
    const text = short(full);
    const lines = textWidth(text) > every * step ? halves(text) : [text];
    return { row, lines, full, isLower: row === last && !isDense && names.length > 6 };
  });
}

/** The two lines of a name, broken at the blank that is nearest to the middle, or right there: Chinese has no blanks. */
function halves(text: string): string[] {
  const blanks = [...text.matchAll(/ /g)].map(({ index }) => index);
  const [blank] = blanks.sort((a, b) => Math.abs(a - text.length / 2) - Math.abs(b - text.length / 2));
  if (blank) return [text.slice(0, blank), text.slice(blank + 1)];
  const letters = [...text];
  const middle = Math.ceil(letters.length / 2);
  return [letters.slice(0, middle).join(''), letters.slice(middle).join('')];
}

/** Consecutive entries, cut wherever data is missing. */
export function runsOf(layer: readonly (Entry | undefined)[]): { row: number; entry: Entry }[][] {
  const runs: { row: number; entry: Entry }[][] = [];
  layer.forEach((entry, row) => {
    if (!entry) return;
    if (row === 0 || !layer[row - 1]) runs.push([]);
    runs.at(-1)?.push({ row, entry });
  });
  return runs;
}
