import { Badge } from '../../shared/kit/badge.js';
import { classes } from '../../shared/kit/classes.js';
import { t } from '../../shared/language/translate.js';
import { Panel } from '../panel.js';
import type { PropsOf } from '../props-of.js';
import { tones } from './notes.js';

export function Metric({ label, value, unit, change, status }: PropsOf<'Metric'>) {
  const { length } = String(value);
  const size = length > 20 ? 'text-xl' : length > 6 ? 'text-xl @min-[220px]:text-2xl' : 'text-2xl';
  return (
    <div className="@container grid min-w-0 content-start gap-1 rounded-lg border border-line bg-raised px-4 py-3">
      <div className="flex min-h-5 flex-wrap items-start justify-between gap-x-2">
        <p className="min-w-0 grow basis-16 text-xs leading-5 font-medium wrap-anywhere text-ink-3">{label}</p>
        {status && <Badge>{status}</Badge>}
      </div>
      <p className={classes('font-semibold wrap-anywhere tabular-nums [unicode-bidi:isolate]', size)}>
        {String(value)}
        {unit && <span className="text-lg font-normal text-ink-2"> {unit}</span>}
      </p>
      {change && <p className="text-xs wrap-anywhere text-ink-3">{change}</p>}
    </div>
  );
}

const columnClasses = ['', '', '@min-[520px]:grid-cols-2', '@min-[520px]:grid-cols-2 @min-[720px]:grid-cols-3'];

export const KeyValueList = ({ title, columns, items }: PropsOf<'KeyValueList'>) => (
  <Panel name={title ?? t('Properties')} title={title}>
    <dl className={classes('grid grid-cols-1 gap-2', columnClasses[columns])}>
      {items.map(({ label, value, status, note }, index) => (
        <div key={index} className="min-w-0 rounded-md border border-line px-3 py-2">
          <dt className="flex flex-wrap items-start justify-between gap-x-2 text-xs leading-5 text-ink-3">
            <span className="min-w-0 grow basis-16 wrap-anywhere">{label}</span>
            {status && <Badge>{status}</Badge>}
          </dt>
          <dd className="font-medium wrap-anywhere whitespace-pre-line">{wordFor(value)}</dd>
          {note && <dd className="text-xs wrap-anywhere whitespace-pre-line text-ink-3">{note}</dd>}
        </div>
      ))}
    </dl>
  </Panel>
);

/** The word for a value, which is the same in every language. */
const wordFor = (value: string | number | boolean | null): string =>
  value === null ? '—' : typeof value === 'boolean' ? (value ? 'Yes' : 'No') : String(value);

export const BadgeList = ({ title, items }: PropsOf<'BadgeList'>) => (
  <Panel name={title ?? t('Badges')} title={title}>
    <ul className="flex flex-wrap gap-1.5">
      {items.map(({ label, tone, detail }, index) => (
        <li
          key={index}
          data-tone={tone}
          className={classes('max-w-full rounded-xl px-2.5 py-0.5 text-xs leading-5 wrap-anywhere', tones[tone].look)}
        >
          <span className="font-semibold">{label}</span>
          {detail && ` · ${detail}`}
        </li>
      ))}
    </ul>
  </Panel>
);
