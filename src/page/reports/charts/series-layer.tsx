import type { Domain, Entry } from './chart-geometry.js';
import { type Layout, runsOf, yIn } from './chart-layout.js';

/** By the place of a series in its chart. */
export const seriesColors = ['#2563eb', '#d97706', '#7c3aed', '#0891b2', '#db2777', '#64748b'];

interface Props {
  kind: 'bar' | 'line' | 'area';
  color: string;
  entries: readonly (Entry | undefined)[];
  domain: Domain;
  layout: Layout;
  /** Among the bars that stand side by side. */
  place: number;
}

/** One path for all rows: five hundred shapes would take longer than a frame. */
export const SeriesLayer = ({ kind, color, entries, domain, layout, place }: Props) =>
  kind === 'bar' ? (
    <path d={barPath(entries, domain, layout, place)} fill={color} />
  ) : (
    <>
      <path
        d={runPath(entries, domain, layout, kind === 'area')}
        fill={kind === 'area' ? color : 'none'}
        fillOpacity={0.25}
        stroke={color}
        strokeWidth={2}
        strokeLinejoin="round"
      />
      <path d={dotPath(entries, domain, layout)} stroke={color} strokeWidth={6} strokeLinecap="round" />
    </>
  );

type Drawn = [entries: Props['entries'], domain: Domain, layout: Layout];

export function barPath(...[entries, domain, { x, step, barWidth }, place]: [...Drawn, place: number]): string {
  const y = yIn(domain);
  const bars = entries.map((entry, row) => {
    if (!entry) return '';
    const left = x(row) - step * 0.35 + place * barWidth;
    return `M${left},${y(entry.top)}h${barWidth}V${y(entry.base)}h${-barWidth}z`;
  });
  return bars.join('');
}

/** Along the tops, and for an area back along the bases. Missing data leaves a gap. */
export function runPath(...[entries, domain, { x }, isArea]: [...Drawn, isArea: boolean]): string {
  const y = yIn(domain);
  const paths = runsOf(entries).map((run) => {
    const tops = run.map(({ row, entry }) => `${x(row)},${y(entry.top)}`);
    const bases = run.map(({ row, entry }) => `${x(row)},${y(entry.base)}`).reverse();
    return isArea ? `M${[...tops, ...bases].join('L')}z` : `M${tops.join('L')}`;
  });
  return paths.join('');
}

/** A line without length ends in two half circles. */
function dotPath(...[entries, domain, { x }]: Drawn): string {
  const y = yIn(domain);
  return entries.map((entry, row) => (entry ? `M${x(row)},${y(entry.top)}h0` : '')).join('');
}
