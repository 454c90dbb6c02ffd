import { CircleX, Info, type LucideIcon, OctagonAlert, TriangleAlert } from 'lucide-react';
import { t } from '../../shared/language/translate.js';
import type { PropsOf } from '../props-of.js';

export type Event = PropsOf<'EventTable'>['rows'][number];
export type Severity = Event['severity'];

/** The worst first. */
export const severities: Record<Severity, { icon: LucideIcon; tone: 'bad' | 'warn' | 'info'; bar: string }> = {
  critical: { icon: OctagonAlert, tone: 'bad', bar: 'bg-bad' },
  error: { icon: CircleX, tone: 'bad', bar: 'bg-chart-4' },
  warning: { icon: TriangleAlert, tone: 'warn', bar: 'bg-chart-2' },
  info: { icon: Info, tone: 'info', bar: 'bg-chart-1' },
};

/** How many events there are of each severity. */
export const Distribution = ({ rows }: { rows: readonly Event[] }) => (
  <fieldset
    aria-label={t('Severity distribution')}
    className="grid min-w-0 grid-cols-2 gap-x-4 gap-y-2 @min-[601px]:grid-cols-4"
  >
    {(Object.keys(severities) as Severity[]).map((severity) => {
      const count = rows.filter((row) => row.severity === severity).length;
      return (
        <div key={severity} className="grid gap-1">
          <p className="flex justify-between text-xs text-ink-2">
            {severity} <span className="font-medium tabular-nums">{count}</span>
          </p>
          <div className="h-1 rounded-full bg-fill-strong forced-color-adjust-none">
            <div
              className={`h-full rounded-full ${severities[severity].bar}`}
              style={{ width: `${(count / (rows.length || 1)) * 100}%` }}
            />
          </div>
        </div>
      );
    })}
  </fieldset>
);
