import { expect, test } from 'vitest';
import { scheduleSummary } from './schedule-summary.js';

const paused = { state: 'paused', nextRunAt: '2026-05-01T08:00:00.000Z', running: false } as const;
const later = { state: 'enabled', nextRunAt: '2026-05-20T08:00:00.000Z', running: true } as const;
const sooner = { ...later, nextRunAt: '2026-05-14T10:00:00+09:00', running: false };

test.each([
  ['are being read', undefined, false, 'Loading schedules…'],
  ['could not be read again', [paused], true, 'Schedule status unavailable · Retry'],
  ['do not exist', [], false, 'No schedules'],
  ['are paused', [paused], false, '1 schedule · No upcoming runs'],
  ['run and come again', [paused, later, sooner], false, '3 schedules · 1 running · Next May 14, 2026'],
])('schedules that %s', (_, rows, hasFailed, text) => {
  expect(scheduleSummary(rows, hasFailed)).toContain(text);
});
