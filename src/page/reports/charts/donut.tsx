import { Hints } from '../hints.js';
import { type Point, sumOf } from './chart-rows.js';

const palette = ['#2563eb', '#0891b2', '#16a34a', '#d97706', '#dc2626', '#7c3aed', '#db2777', '#4b5563'];
const RADIUS = 54;
const ROUND = 2 * Math.PI * RADIUS;

export interface Segment {
  color: string;
  /** Of the whole, from 0 to 1. */
  share: number;
  percent: string;
  /** The shares before it. */
  start: number;
}

/** Negative values have no share. */
export function segmentsOf(points: readonly Point[]): Segment[] {
  const total = points.reduce((sum, { value }) => sum + Math.max(0, value), 0) || 1;
  let start = 0;
  return points.map(({ value }, index) => {
    const share = Math.max(0, value) / total;
    const segment = {
      color: palette[index % palette.length] as string,
      share,
      percent: `${Math.round(share * 100)}%`,
      start,
    };
    start += share;
    return segment;
  });
}

export function Donut({ name, points }: { name: string; points: readonly Point[] }) {
  const segments = segmentsOf(points);
  const sum = String(sumOf(points.map(({ value }) => value)));
  const ring = { cx: 70, cy: 70, r: RADIUS, fill: 'none', strokeWidth: 18 };
  return (
    <div className="flex flex-wrap items-center gap-x-6 gap-y-3">
      <Hints>
        <svg role="img" aria-label={name} viewBox="0 0 140 140" className="w-44 shrink-0 text-ink">
          <circle {...ring} stroke="currentColor" opacity={0.12} />
          {segments.map(({ color, share, percent, start }, index) => (
            <circle
              key={index}
              {...ring}
              stroke={color}
              strokeDasharray={`${share * ROUND} ${ROUND - share * ROUND}`}
              strokeDashoffset={-start * ROUND}
              transform="rotate(-90 70 70)"
              data-hint={`${points[index]?.label}: ${points[index]?.value} (${percent})`}
              pointerEvents="stroke"
            />
          ))}
          <text
            x={70}
            y={74}
            textAnchor="middle"
            fill="currentColor"
            fontSize={Math.min(18, 140 / sum.length)}
            fontWeight={600}
          >
            {sum}
          </text>
        </svg>
      </Hints>
      <ul className="grid max-h-60 min-w-40 max-w-100 flex-1 gap-1 overflow-y-auto print:max-h-none print:overflow-visible">
        {points.map(({ label, value }, index) => (
          <li key={index} className="flex items-baseline gap-2">
            <span
              aria-hidden
              className="size-2.5 shrink-0 rounded-full forced-color-adjust-none"
              style={{ backgroundColor: segments[index]?.color }}
            />
            <span className="min-w-0 flex-1 wrap-anywhere">
              {label}: {value}
            </span>
            <span className="text-ink-3 tabular-nums">{segments[index]?.percent}</span>
          </li>
        ))}
      </ul>
    </div>
  );
}
