import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import { getUiLocale } from '../../shared/language/locale.js';
import { t } from '../../shared/language/translate.js';

type Row = Pick<ScheduleSummarySchema, 'state' | 'nextRunAt' | 'running'>;

/** The schedules of one agent in one line. */
export function scheduleSummary(rows: readonly Row[] | undefined, hasFailed: boolean): string {
  if (hasFailed) return t('Schedule status unavailable · Retry');
  if (!rows) return t('Loading schedules…');
  if (rows.length === 0) return t('No schedules');
  const running = rows.filter((row) => row.running).length;
  const due = rows.flatMap(({ state, nextRunAt }) => (state === 'enabled' && nextRunAt ? Date.parse(nextRunAt) : []));
  return [
    rows.length === 1 ? t('{count} schedule', { count: 1 }) : t('{count} schedules', { count: rows.length }),
    running > 0 && t(' · {count} running', { count: running }),
    due.length > 0 ? t(' · Next {date}', { date: localDate(Math.min(...due)) }) : t(' · No upcoming runs'),
  ]
    .filter(Boolean)
    .join('');
}

const localDate = (instant: number): string =>
  new Date(instant).toLocaleString(getUiLocale(), {
    year: 'numeric',
    month: 'short',
    day: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  });
