import { memo, useMemo } from 'react';
import { classes } from '../../shared/kit/classes.js';
import { Disclosure } from '../../shared/kit/disclosure.js';
import { usePrinting } from '../../shared/kit/use-printing.js';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { arrowKeys } from '../arrow-keys.js';
import { Hints } from '../hints.js';
import type { Row } from '../tables/cell.js';
import { Axis, Candles, Categories, steadyText, VolumeScale } from './chart-frame.js';
import { chartGeometry } from './chart-geometry.js';
import { chartLayout, top } from './chart-layout.js';
import type { Chart } from './chart-rows.js';
import { SeriesLayer, seriesColors } from './series-layer.js';

interface Props {
  chart: Chart;
  rows: readonly Row[];
}

const paintOrder = ['area', 'bar', 'line'] as const;

/** Several series, or the prices of a market, with one row for each category. */
export const AnalyticalChart = memo(({ chart, rows }: Props) => {
  const locale = useUiLocale();
  const { title, series = [], axes, ohlc, stacked } = chart;
  const isPrinting = usePrinting();
  const layout = useMemo(() => chartLayout(chart, rows, isPrinting), [chart, rows, isPrinting]);
  const { layers, left, right } = useMemo(() => chartGeometry(chart, rows), [chart, rows]);
  const summaries = useMemo(() => rows.map((row) => summaryOf(row, chart)), [rows, chart, locale]);
  const bars = series.filter(({ kind }) => kind === 'bar');
  const { isDense, width, height, x0, x1, baseline, step, x } = layout;
  return (
    <>
      {/* In the empty part of the drawing below. */}
      <p className="-mb-8 flex justify-between gap-4 text-xs wrap-anywhere text-ink-2">
        <span>{axes?.left}</span>
        <span>{axes?.right}</span>
      </p>
      <Hints>
        <div
          ref={arrowKeys} // whoever listens for the focus within a drawing makes that part of it a stop of its own
          tabIndex={isDense ? 0 : undefined}
          data-chart
          className="-mx-3 overflow-x-auto px-3 -outline-offset-2 print:overflow-visible"
        >
          {/* biome-ignore lint/a11y/useSemanticElements: a drawing is no fieldset */}
          <svg
            ref={steadyText}
            role="group"
            aria-label={title}
            viewBox={`0 0 ${width} ${height}`}
            className="block w-full min-w-120 overflow-visible text-ink print:min-w-0!"
            style={isDense ? { minWidth: width } : undefined}
          >
            <g aria-hidden>
              <Axis domain={left} side="left" layout={layout} />
              {axes?.right && <Axis domain={right} side="right" layout={layout} />}
              {ohlc && <Candles ohlc={ohlc} rows={rows} domain={left} layout={layout} />}
              {paintOrder.flatMap((kind) =>
                series.map((line, index) =>
                  line.kind === kind ? (
                    <SeriesLayer
                      key={line.label}
                      kind={kind}
                      color={seriesColors[index] as string}
                      entries={layers[index] ?? []}
                      domain={line.axis === 'right' ? right : left}
                      layout={layout}
                      place={stacked ? 0 : bars.indexOf(line)}
                    />
                  ) : null,
                ),
              )}
              {ohlc?.volume !== undefined && <VolumeScale ohlc={ohlc} rows={rows} layout={layout} />}
              <line x1={x0} x2={x1} y1={baseline} y2={baseline} stroke="currentColor" opacity={0.3} />
              <Categories layout={layout} />
            </g>
            <g>
              {summaries.map((summary, row) => (
                // biome-ignore lint/a11y/noInteractiveElementToNoninteractiveRole: a part of the drawing that can be read
                <rect
                  key={rows[row]?.id}
                  data-item
                  data-hint={summary}
                  role="img"
                  aria-label={summary}
                  tabIndex={-1}
                  x={x(row) - step / 2}
                  y={top}
                  width={step}
                  height={baseline - top}
                  className="fill-transparent hover:fill-ink/5 focus:fill-ink/5"
                />
              ))}
            </g>
          </svg>
        </div>
      </Hints>
      <Legend chart={chart} />
      {/* On paper, the table tells them. */}
      <div className="print:hidden">
        <Disclosure title={t('Chart values in display order')}>
          <ol className="grid max-h-80 gap-1 overflow-y-auto text-xs wrap-anywhere text-ink-2 tabular-nums">
            {summaries.map((summary, row) => (
              <li key={rows[row]?.id}>{summary}</li>
            ))}
          </ol>
        </Disclosure>
      </div>
      <p className="text-xs text-ink-3">
        {t('Dates chronological · other categories in source order · filtered data · gaps preserved')}
      </p>
    </>
  );
});

/** All that a chart shows of a row, in words. */
function summaryOf({ values }: Row, { category, series = [], ohlc }: Chart): string {
  const parts = series.map(({ label, value }) => `${label}: ${values[value] ?? t('Missing data')}`);
  if (ohlc) {
    const { open, high, low, close, volume, volumeLabel } = ohlc;
    // With their values: by themselves the words stand for other things.
    parts.push(t('Open: {v0}', { v0: values[open] }), t('High: {v0}', { v0: values[high] }));
    parts.push(t('Low: {v0}', { v0: values[low] }), t('Close: {v0}', { v0: values[close] }));
    if (volume !== undefined) parts.push(`${volumeLabel}: ${values[volume]}`);
  }
  return [String(values[category]), ...parts].join('; ');
}

const Legend = ({ chart: { series = [], axes, ohlc } }: { chart: Chart }) => (
  <ul aria-label={t('Chart legend')} className="flex flex-wrap gap-x-4 gap-y-1 text-xs text-ink-2">
    {series.map(({ label, kind, axis = 'left' }, index) => (
      <li key={label} className="flex min-w-0 items-baseline gap-1.5 wrap-anywhere">
        <span
          aria-hidden
          className={classes(
            'w-3 shrink-0 self-center rounded-sm forced-color-adjust-none',
            kind === 'line' ? 'h-0.5' : 'h-3',
          )}
          style={{ backgroundColor: seriesColors[index], opacity: kind === 'area' ? 0.6 : 1 }}
        />
        <span>
          <span className="font-medium text-ink">{label}</span> · {axes?.[axis]} (
          {axis === 'right' ? t('Right axis') : t('Left axis')})
        </span>
      </li>
    ))}
    {ohlc && <li>{t('Candles: hollow red = close ≥ open; filled green = close < open')}</li>}
  </ul>
);
