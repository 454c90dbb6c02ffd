import { memo, useMemo } from 'react';
import { useUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';
import { Hints } from '../hints.js';
import type { Row } from '../tables/cell.js';
import { type Chart, type Point, pointsOf, rangeOf } from './chart-rows.js';
import { Donut } from './donut.js';

interface Props {
  chart: Chart;
  rows: readonly Row[];
}

/** One value for each category. */
export const SummaryChart = memo(({ chart, rows }: Props) => {
  useUiLocale();
  const points = useMemo(() => pointsOf(rows, chart), [rows, chart]);
  const name = t('{v0}; values listed below', { v0: chart.title });
  return (
    <>
      {chart.kind === 'line' && <Line name={name} points={points} />}
      {chart.kind === 'donut' && <Donut name={name} points={points} />}
      {chart.kind === 'bar' && <Bars points={points} />}
      <p className="text-xs text-ink-3">
        {chart.aggregate === 'count' ? t('Row count') : t('Sum of {v0}', { v0: chart.value })} {t('· filtered data')}
        {chart.kind === 'line' && ` · ${t('Dates chronological; other categories in source order')}`}
      </p>
    </>
  );
});

const Bars = ({ points }: { points: readonly Point[] }) => {
  const { min, scale } = rangeOf(points);
  const share = (value: number) => `${(value / scale) * 100}%`;
  return (
    <ul className="grid max-h-120 gap-2 overflow-y-auto print:max-h-none print:overflow-visible">
      {points.map(({ label, value }, index) => (
        <li
          key={index}
          className="grid grid-cols-1 items-center gap-x-3 gap-y-1 @min-[420px]:grid-cols-[minmax(0,2fr)_minmax(0,3fr)]"
        >
          <span className="wrap-anywhere text-ink-2">
            {label}: <span className="font-medium text-ink tabular-nums">{value}</span>
          </span>
          <span className="relative h-3 overflow-hidden rounded-sm bg-fill forced-color-adjust-none">
            <span
              className="absolute inset-y-0 bg-chart-1"
              style={{ left: share(Math.min(0, value) - min), width: share(Math.abs(value)) }}
            />
            <span className="absolute inset-y-0 w-px bg-ink-3" style={{ left: share(-min) }} />
          </span>
        </li>
      ))}
    </ul>
  );
};

const BOX = { width: 500, height: 185 };

/** As wide as its place: only the distances follow, neither the strokes nor the dots. */
const Line = ({ name, points }: { name: string; points: readonly Point[] }) => {
  const { min, scale } = rangeOf(points);
  const y = (value: number) => 160 - ((value - min) / scale) * 140;
  const x = (index: number) => (points.length === 1 ? 250 : 35 + (index * 430) / (points.length - 1));
  const places = points.map(({ value }, index) => `${x(index)},${y(value)}`);
  return (
    <>
      <Hints>
        <svg
          role="img"
          aria-label={name}
          viewBox={`0 0 ${BOX.width} ${BOX.height}`}
          preserveAspectRatio="none"
          className="w-full text-ink *:[vector-effect:non-scaling-stroke]"
          style={{ height: BOX.height }}
          fill="none"
          stroke="currentColor"
        >
          <line x1={20} x2={480} y1={y(0)} y2={y(0)} opacity={0.3} />
          <polyline points={places.join(' ')} strokeWidth={2} strokeLinejoin="round" />
          {points.map(({ label, value }, index) => (
            <path
              key={index}
              d={`M${places[index]}h0`}
              strokeWidth={8}
              strokeLinecap="round"
              data-hint={`${label}: ${value}`}
            />
          ))}
        </svg>
      </Hints>
      <ol
        aria-label={t('Chart values in display order')}
        className="flex max-h-40 flex-wrap gap-x-4 gap-y-1 overflow-y-auto text-xs text-ink-2 print:max-h-none print:overflow-visible"
      >
        {points.map(({ label, value }, index) => (
          <li key={index} className="wrap-anywhere">
            {label}: <span className="font-medium text-ink tabular-nums">{value}</span>
          </li>
        ))}
      </ol>
    </>
  );
};
