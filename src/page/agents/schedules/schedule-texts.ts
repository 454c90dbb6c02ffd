import { errorMetadata } from '../../../contracts/failure.js';
import type { ScheduleSummarySchema } from '../../../contracts/schedules/schedule.js';
import { getUiLocale } from '../../shared/language/locale.js';
import { phrase, t } from '../../shared/language/translate.js';

const frequencies = { once: phrase('Once'), daily: phrase('Daily'), weekly: phrase('Weekly') } as const;

export function frequency({
  recurrence,
  intervalMinutes,
}: Pick<ScheduleSummarySchema, 'recurrence' | 'intervalMinutes'>) {
  if (recurrence === 'interval') return t('Every {minutes} minutes', { minutes: intervalMinutes });
  return t(frequencies[recurrence]);
}

/** An instant as clocks in the zone show it. */
export const dateIn = (timeZone: string, instant: string): string =>
  new Date(instant).toLocaleString(getUiLocale(), { dateStyle: 'medium', timeStyle: 'short', timeZone });

export const timeZones: readonly string[] = [...new Set(['UTC', ...Intl.supportedValuesOf('timeZone')])];

/** Why a run has failed. Of what the application itself has refused, the host notes only the operation and the code. */
export function reasonOf(failure: string): string {
  const [, code = ''] = /^[\w.-]+: ([A-Z_]+)$/.exec(failure) ?? [];
  const known = Object.entries(errorMetadata).find(([name]) => name === code);
  return known ? t(known[1].message) : failure;
}
