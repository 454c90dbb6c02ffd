import { expect, test } from 'vitest';
import type { Cell, Row } from '../tables/cell.js';
import { chartGeometry } from './chart-geometry.js';
import { chartLayout, ticksOf, yIn } from './chart-layout.js';
import { type Chart, chartRowsInOrder, pointsOf, rangeOf, sumOf } from './chart-rows.js';
import { segmentsOf } from './donut.js';
import { runPath } from './series-layer.js';

/** Rows of the columns "name", "a", "b" and "c". */
const rowsOf = (...rows: readonly Cell[][]): Row[] =>
  rows.map(([name = null, a = null, b = null, c = null], n) => ({ id: `${n}`, values: { name, a, b, c } }));
const named = (...names: Cell[]) => rowsOf(...names.map((name) => [name, 1]));
const chart = (more: Partial<Chart> = {}): Chart => ({
  table: 't',
  title: 'T',
  kind: 'bar',
  category: 'name',
  ...more,
});
const series = (kind: 'bar' | 'line' | 'area', ...columns: string[]) =>
  columns.map((value) => ({ value, label: value, kind }));

test.each([
  ['dates in their order', ['2024-03-02', '2024-01-15', '2024-02-01'], '120'],
  ['all as they are when one is no real day', ['2024-03-02', '2024-01-15', '2024-02-30'], '012'],
  ['numbers as they are', [2024, 2023], '01'],
])('a chart draws %s', (_what, names, order) => {
  const rows = chartRowsInOrder(named(...names), 'name');
  expect(rows.map(({ id }) => id).join('')).toBe(order);
});

test('categories are counted or summed up as they first occur, and differ by more than how they read', () => {
  const rows = rowsOf(['A', 10], ['B', -5], ['A', 2], [null, 1], ['1', 1], [1, 1]);
  const count = pointsOf(rows, chart({ aggregate: 'count' }));
  expect(count.map(({ label, value }) => `${label} ${value}`)).toEqual(['A 2', 'B 1', '— 1', '1 1', '1 1']);
  const sum = pointsOf(rows.slice(0, 3), chart({ aggregate: 'sum', value: 'a' }));
  expect(sum).toEqual([
    { label: 'A', value: 12 },
    { label: 'B', value: -5 },
  ]);
  expect(rangeOf(sum)).toEqual({ min: -5, max: 12, scale: 17 });
  expect(rangeOf([{ label: 'A', value: 0 }]).scale).toBe(1);
});

test.each([
  [[1234.56, 19.99, 128.13], 1382.68],
  [[1e-7, 0.2], 0.2000001],
  [[9_007_199_254_740_000, 991], Number.MAX_SAFE_INTEGER],
  [[], 0],
])('%j add up as on paper', (values, sum) => {
  expect(sumOf(values)).toBe(sum);
});

test('a ring shares out what is positive, and uses its colours again', () => {
  const point = (value: number) => ({ label: '', value });
  expect(segmentsOf([3, -1, 1].map(point)).map(({ percent, start }) => [percent, start])).toEqual([
    ['75%', 0],
    ['0%', 0.75],
    ['25%', 0.75],
  ]);
  expect(segmentsOf([point(0), point(-3)]).map(({ share }) => share)).toEqual([0, 0]);
  const colors = segmentsOf(Array(9).fill(point(1))).map(({ color }) => color);
  expect(colors[8]).toBe(colors[0]);
});

test.each([
  ['a line', 'line', [100, 110, 120], [100, 120]],
  ['bars, which begin at zero', 'bar', [100, 110, 120], [0, 120]],
  ['one small value', 'line', [5], [4, 6]],
  ['one large value', 'line', [200], [190, 210]],
  ['nothing at all', 'bar', [null], [0, 1]],
] as const)('the axis of %s', (_what, kind, values, domain) => {
  const rows = rowsOf(...values.map((value) => ['x', value]));
  expect(chartGeometry(chart({ series: series(kind, 'a') }), rows).left).toEqual(domain);
});

test('positive and negative values are stacked apart, and gaps stay gaps', () => {
  const stacked = chartGeometry(
    chart({ series: series('bar', 'a', 'b', 'c'), stacked: true }),
    rowsOf(['x', 5, -3, 2]),
  );
  expect(stacked.layers.map(([entry]) => [entry?.base, entry?.top])).toEqual([
    [0, 5],
    [0, -3],
    [5, 7],
  ]);
  expect(stacked.left).toEqual([-3, 7]);

  const line = chart({ kind: 'line', series: series('line', 'a') });
  const rows = rowsOf(['p', 1], ['q', null], ['r', 3], ['s', 4]);
  const { layers, left } = chartGeometry(line, rows);
  expect(runPath(layers[0] ?? [], left, chartLayout(line, rows), false)).toBe(
    'M162.5,265M452.5,118.33333333333334L597.5,45',
  );
});

test('prices widen the axis, and a volume has its own part of the drawing', () => {
  const ohlc = { open: 'a', high: 'b', low: 'c', close: 'a', volume: 'a' };
  const rows = rowsOf(['x', 3, 9, 1]);
  expect(chartGeometry(chart({ kind: 'candlestick', ohlc }), rows).left).toEqual([1, 9]);
  expect(chartLayout(chart({ kind: 'candlestick', ohlc }), rows)).toMatchObject({ baseline: 370, height: 430 });
  expect(ticksOf([1, 9])).toEqual([1, 3, 5, 7, 9]);
  expect([1, 9].map(yIn([1, 9]))).toEqual([265, 45]);
});

test.each([
  ['a few names', ['a', 'b'], 760, ['a', 'b']],
  ['many names: all of them, in a wider drawing', [...'abcdefgh'], 760, [...'abcdefgh']],
  [
    'Chinese names, broken in the middle',
    ['台北總部大樓資料中心', ...'abcde'],
    760,
    ['台北總部大 樓資料中心', ...'abcde'],
  ],
  ['long names, cut short', Array.from({ length: 7 }, (_, n) => `${n} of a very long name`), 1_202, undefined],
  ['Chinese names, which are wider', Array.from({ length: 7 }, (_, n) => `${n}${'名'.repeat(9)}`), 1_034, undefined],
])('below a chart stand %s', (_what, names, width, labels) => {
  const layout = chartLayout(chart(), named(...names));
  expect(layout.width).toBe(width);
  if (labels) expect(layout.labels.map(({ lines }) => lines.join(' '))).toEqual(labels);
});

test('of many months a few are named, and the last one lower', () => {
  const months = Array.from({ length: 30 }, (_, n) => `202${Math.floor(n / 12)}-${`${(n % 12) + 1}`.padStart(2, '0')}`);
  const { labels, isDense } = chartLayout(chart(), named(...months));
  expect(isDense).toBe(false);
  expect(labels.map(({ row }) => row)).toEqual([0, 5, 10, 15, 20, 25, 29]);
  expect(labels.filter(({ isLower }) => isLower).map(({ row }) => row)).toEqual([29]);
});
