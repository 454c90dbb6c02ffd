import type { Row } from '../tables/cell.js';
import type { Domain } from './chart-geometry.js';
import { type Layout, ticksOf, yIn } from './chart-layout.js';
import type { Chart } from './chart-rows.js';

type Ohlc = NonNullable<Chart['ohlc']>;

const numbers = new Intl.NumberFormat(undefined, { maximumSignificantDigits: 5 });
const RISING = '#dc2626';
const FALLING = '#059669';

interface AxisProps {
  domain: Domain;
  side: 'left' | 'right';
  layout: Layout;
}

export const Axis = ({ domain, side, layout: { x0, x1 } }: AxisProps) => {
  const y = yIn(domain);
  const isLeft = side === 'left';
  return ticksOf(domain).map((tick, index) => (
    <g key={index} fill="currentColor">
      {isLeft && <line x1={x0} x2={x1} y1={y(tick)} y2={y(tick)} stroke="currentColor" opacity={0.15} />}
      <text x={isLeft ? x0 - 8 : x1 + 8} y={y(tick) + 4} textAnchor={isLeft ? 'end' : 'start'} className="tabular-nums">
        {numbers.format(tick)}
      </text>
    </g>
  ));
};

interface CandlesProps {
  ohlc: Ohlc;
  rows: readonly Row[];
  domain: Domain;
  layout: Layout;
}

/** Candles that rise are hollow, those that fall are filled. */
export const Candles = ({ ohlc, rows, domain, layout }: CandlesProps) => {
  const y = yIn(domain);
  const { x, step, baseline } = layout;
  const width = Math.max(0.1, Math.min(24, step * 0.65));
  const most = volumeMax(rows, ohlc);
  const draw = (color: string, isRising: boolean) => {
    const paths = { wicks: '', bodies: '', volumes: '' };
    rows.forEach(({ values }, row) => {
      const [open, high, low, close] = [ohlc.open, ohlc.high, ohlc.low, ohlc.close].map((key) => Number(values[key]));
      if (open === undefined || high === undefined || low === undefined || close === undefined) return;
      if (close >= open !== isRising) return;
      const left = x(row) - width / 2;
      const tall = Math.max(1, Math.abs(y(open) - y(close)));
      paths.wicks += `M${x(row)},${y(high)}V${y(low)}`;
      paths.bodies += `M${left},${y(Math.max(open, close))}h${width}v${tall}h${-width}z`;
      if (ohlc.volume !== undefined) {
        const height = (Number(values[ohlc.volume]) / most) * 65;
        paths.volumes += `M${left},${baseline}h${width}v${-height}h${-width}z`;
      }
    });
    return (
      <g key={color} stroke={color}>
        <path d={paths.wicks} />
        <path d={paths.bodies} fill={isRising ? 'var(--ground)' : color} />
        <path d={paths.volumes} fill={color} stroke="none" opacity={0.6} />
      </g>
    );
  };
  return [draw(RISING, true), draw(FALLING, false)];
};

const volumeMax = (rows: readonly Row[], { volume = '' }: Ohlc): number =>
  Math.max(1, ...rows.map(({ values }) => Number(values[volume])));

export const VolumeScale = ({ ohlc, rows, layout: { x0 } }: Omit<CandlesProps, 'domain'>) => (
  <g fill="currentColor">
    <text x={x0} y={295}>
      {ohlc.volumeLabel}
    </text>
    <text x={x0 - 8} y={310} textAnchor="end">
      {numbers.format(volumeMax(rows, ohlc))}
    </text>
    <text x={x0 - 8} y={373} textAnchor="end">
      0
    </text>
  </g>
);

export const Categories = ({ layout: { labels, x, baseline } }: { layout: Layout }) =>
  labels.map(({ row, lines: [first, second], full, isLower }) => (
    <text
      key={row}
      x={x(row)}
      y={baseline + (isLower ? 38 : 23)}
      textAnchor="middle"
      fill="currentColor"
      data-hint={full}
    >
      {first}
      {second && (
        <tspan x={x(row)} dy={14}>
          {second}
        </tspan>
      )}
    </text>
  ));

const FONT_SIZE = 11;
const MAX_GROWTH = 1.3;

/** As the `ref` of a drawing: its texts stay readable in a small one, and do not shout in a large one. */
export function steadyText(drawing: SVGSVGElement | null) {
  if (!drawing) return;
  const observer = new ResizeObserver(([entry]) => {
    const scale = (entry?.contentRect.width ?? 0) / drawing.viewBox.baseVal.width;
    drawing.style.fontSize = `${FONT_SIZE * Math.min(MAX_GROWTH, 1.1 / (scale || 1))}px`;
  });
  observer.observe(drawing);
  return () => observer.disconnect();
}
