import { z } from 'zod';
import { hasRepeats } from '../../identifiers.js';
import { issue } from '../issue.js';
import { label } from './values.js';

const series = z.strictObject({
  value: label,
  label,
  kind: z.enum(['bar', 'line', 'area']),
  axis: z.enum(['left', 'right']).optional(),
});

const ohlc = z.strictObject({
  open: label,
  high: label,
  low: label,
  close: label,
  volume: label.optional(),
  volumeLabel: label.optional(),
});

/**
 * One of three kinds of chart: a legacy one counts or sums up the rows of each category; one with series, or with
 * candlesticks, draws one row for each category.
 */
const fields = z.strictObject({
  table: label.describe(
    'Exact DataTable ELEMENT KEY (also its props.id). The table must exist and be reachable in this report.',
  ),
  title: label,
  kind: z.enum(['bar', 'line', 'donut', 'area', 'composed', 'candlestick']),
  category: label,
  aggregate: z
    .enum(['count', 'sum'])
    .optional()
    .describe(
      'Legacy charts only: count counts rows and forbids value; sum plots numeric value. Prefer series for measured trends.',
    ),
  value: label.optional().describe('Numeric DataTable column for aggregate=sum ONLY; omit for count or series.'),
  series: z.array(series).min(1).max(6).optional(),
  axes: z.strictObject({ left: label, right: label.optional() }).optional(),
  stacked: z.boolean().optional(),
  ohlc: ohlc.optional(),
});
export type ChartProps = z.output<typeof fields>;

export const chartProps = fields.superRefine((chart, { addIssue }) => {
  if (chart.aggregate === 'count' && chart.value !== undefined) {
    const message =
      'count ignores values and counts rows, so value is forbidden. To plot the numeric value column, use aggregate:sum, or omit aggregate/value and supply series with axes.';
    addIssue(issue(message, 'aggregate'));
  }
  for (const message of faults(chart)) addIssue(issue(message));
});

export const isLegacyChart = ({ series, kind }: ChartProps): boolean => !series && kind !== 'candlestick';

function* faults(chart: ChartProps): Iterable<string> {
  if (chart.kind === 'candlestick') yield* candlestickFaults(chart);
  else if (chart.ohlc) yield 'ohlc is only supported by candlestick.';
  yield* isLegacyChart(chart) ? legacyFaults(chart) : seriesFaults(chart);
}

function* candlestickFaults({ ohlc, series = [], axes, stacked }: ChartProps): Iterable<string> {
  if (!ohlc) yield 'Candlestick requires ohlc columns.';
  if (series.some(({ kind, axis }) => kind !== 'line' || axis === 'right')) {
    yield 'Candlestick overlays must be left-axis lines.';
  }
  if (axes?.right || stacked) yield 'Candlestick volume has its own panel; no right axis or stacking.';
}

function* seriesFaults({ kind, aggregate, value, series = [], axes, stacked }: ChartProps): Iterable<string> {
  const kinds = new Set(series.map((line) => line.kind));
  const sides = new Set(series.map(({ axis = 'left' }) => axis));
  const isMixed = [...kinds].some((own) => own !== kind);
  if (aggregate || value) yield 'Series and candlestick charts use one row per category; omit aggregate/value.';
  if (kind === 'donut') yield 'Donut does not support series.';
  if (!axes) yield 'Series and candlestick charts require axes labels including units.';
  if (sides.has('right') && !axes?.right) yield 'Right-axis series require axes.right label.';
  if (axes?.right && !sides.has('right')) yield 'Right axis requires a right-axis series.';
  if (isMixed && kind !== 'composed' && kind !== 'candlestick') yield 'Mixed series require kind composed.';
  if (hasRepeats(series.map(({ label }) => label))) yield 'Series labels must be unique.';
  if (stacked && (kinds.has('line') || kinds.size !== 1 || sides.size !== 1)) {
    yield 'Stacking requires bars or areas of one kind on the same axis.';
  }
}

function* legacyFaults({ kind, aggregate, axes, stacked }: ChartProps): Iterable<string> {
  if (!['bar', 'line', 'donut'].includes(kind) || !aggregate) {
    yield 'Use series for area/composed charts; legacy charts require aggregate.';
  }
  if (axes || stacked !== undefined) yield 'Axes and stacking require series.';
}
