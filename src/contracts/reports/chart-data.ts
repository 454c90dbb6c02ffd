import { hasRepeats } from '../identifiers.js';
import { type ChartProps, isLegacyChart } from './elements/chart.js';
import type { DataTableProps } from './elements/table.js';

type Table = Pick<DataTableProps, 'columns' | 'rows'>;
type Values = DataTableProps['rows'][number]['values'];

/** Says what keeps a chart from being drawn from the rows of its table. */
export function* validateChartData(chart: ChartProps, table: Table): Iterable<string> {
  if (isLegacyChart(chart)) return;
  const { category, series = [], stacked, ohlc } = chart;
  const categories = table.rows.map(({ values }) => values[category]);
  const isName = (value: unknown) => typeof value === 'number' || (typeof value === 'string' && value !== '');
  if (hasRepeats(categories) || !categories.every(isName)) {
    yield 'Series/candlestick categories must be unique nonempty strings or numbers in source order.';
  }

  const lines = series.map(({ value }) => value);
  for (const key of lines) yield* columnFaults(table, key, true);
  if (stacked && !table.rows.every(({ values }) => Number.isFinite(extent(values, lines)))) {
    yield 'Stacked totals must be finite.';
  }
  const drawn = [...lines, ...(ohlc ? [ohlc.open, ohlc.high, ohlc.low, ohlc.close, ohlc.volume] : [])];
  const total = table.rows.reduce((sum, { values }) => sum + extent(values, drawn), 0);
  if (!Number.isFinite(2 * total)) yield 'Chart numeric extent is too large to render safely.';
  if (ohlc) yield* ohlcFaults(ohlc, table);
}

function* ohlcFaults(ohlc: NonNullable<ChartProps['ohlc']>, table: Table): Iterable<string> {
  const { open, high, low, close, volume, volumeLabel } = ohlc;
  const prices = [open, high, low, close];
  for (const key of prices) yield* columnFaults(table, key);
  if (hasRepeats(prices)) yield 'OHLC columns must be distinct.';
  const isOutOfOrder = ({ values }: { values: Values }) => {
    const [first, last] = [numberIn(values, open), numberIn(values, close)];
    return numberIn(values, low) > Math.min(first, last) || numberIn(values, high) < Math.max(first, last);
  };
  if (table.rows.some(isOutOfOrder)) yield 'OHLC requires low <= open/close <= high.';

  if (volume === undefined) {
    if (volumeLabel !== undefined) yield 'volumeLabel requires volume column.';
    return;
  }
  yield* columnFaults(table, volume);
  if (volumeLabel === undefined) yield 'Volume requires volumeLabel including units.';
  if (table.rows.some(({ values }) => numberIn(values, volume) < 0)) yield 'Volume cannot be negative.';
}

function* columnFaults({ columns, rows }: Table, key: string, mayHaveGaps = false): Iterable<string> {
  const fits = (cell: unknown) => typeof cell === 'number' || (mayHaveGaps && cell === null);
  if (columns.some((column) => column.key === key) && rows.every(({ values }) => fits(values[key]))) return;
  yield `Chart column '${key}' must contain finite numbers${mayHaveGaps ? ' or null gaps' : ''}.`;
}

/** The number in a cell or, where it holds none, one that is neither more nor less than any. */
function numberIn(values: Values, key: string): number {
  const cell = values[key];
  return typeof cell === 'number' ? cell : Number.NaN;
}

const extent = (values: Values, keys: readonly (string | undefined)[]): number =>
  keys.reduce((sum, key = '') => sum + (Math.abs(numberIn(values, key)) || 0), 0);
