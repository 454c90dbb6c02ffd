import { expect, test } from 'vitest';
import { localDateTime, nextOccurrence, type Recurrence, wallTimeInstant } from './time-rules.js';

const newYork = 'America/New_York';

test.each([
  ['2024-03-10T10:00:00Z', newYork, '2024-03-10T06:00'],
  ['2024-03-10T04:59:59.999Z', newYork, '2024-03-09T23:59'],
  ['2024-03-10T05:00:00Z', newYork, '2024-03-10T00:00'], // and not "24:00"
  ['2099-10-02T01:00:00Z', 'Asia/Taipei', '2099-10-02T09:00'],
])('at %s a clock in %s shows %s', (instant, timeZone, wallTime) => {
  expect(localDateTime(Date.parse(instant), timeZone)).toBe(wallTime);
});

test.each([
  ['2024-03-10T02:30', newYork, null], // the clock goes from 01:59 to 03:00
  ['2024-11-03T01:30', newYork, '2024-11-03T05:30:00.000Z'], // it is 01:30 again an hour later
  ['2011-12-30T12:00', 'Pacific/Apia', null], // the day on which Samoa crossed the date line
  ['2024-07-01T12:45', 'Asia/Kathmandu', '2024-07-01T07:00:00.000Z'],
  ['2024-02-30T10:00', 'UTC', null],
  ['2024-04-31T10:00', 'UTC', null],
  ['2024-13-01T10:00', 'UTC', null],
  ['2024-01-01T24:00', 'UTC', null],
  ['2024-1-05T10:00', 'UTC', null],
])('%s in %s is %s', (wallTime, timeZone, instant) => {
  expect(wallTimeInstant(wallTime, timeZone)).toBe(instant);
});

const at = (
  recurrence: Recurrence['recurrence'],
  firstRunAt: string,
  timeZone = 'UTC',
  intervalMinutes = 60,
): Recurrence => ({ firstRunAt, recurrence, timeZone, intervalMinutes });

test.each<[string, Recurrence, string, string | null]>([
  ['what is to come', at('daily', '2099-10-02T09:00:00+08:00'), '2024-01-01T00:00Z', '2099-10-02T01:00:00.000Z'],
  ['once, at its instant', at('once', '2024-01-01T00:00:00Z'), '2024-01-01T00:00Z', null],
  ['hourly, at an instant', at('interval', '2024-01-01T00:00:00Z'), '2024-01-01T05:00Z', '2024-01-01T06:00:00.000Z'],
  ['hourly, between two', at('interval', '2024-01-01T00:00:00Z'), '2024-01-01T05:30Z', '2024-01-01T06:00:00.000Z'],
  [
    'every 24 hours over a clock change',
    at('interval', '2024-03-09T14:00:00Z', newYork, 1_440),
    '2024-03-10T14:30Z',
    '2024-03-11T14:00:00.000Z',
  ],
  [
    'daily at 02:30 where one day has none',
    at('daily', '2024-03-09T07:30:00Z', newYork),
    '2024-03-09T08:00Z',
    '2024-03-11T06:30:00.000Z',
  ],
  [
    'daily at 01:30 where one day has two',
    at('daily', '2024-11-02T05:30:00Z', newYork),
    '2024-11-02T06:00Z',
    '2024-11-03T05:30:00.000Z',
  ],
  [
    'the second 01:30 of a day',
    at('daily', '2024-11-02T05:30:00Z', newYork),
    '2024-11-03T05:30:00.010Z',
    '2024-11-04T06:30:00.000Z',
  ],
  [
    'weekly at 02:30 where one Sunday has none',
    at('weekly', '2024-03-03T07:30:00Z', newYork),
    '2024-03-03T07:30Z',
    '2024-03-17T06:30:00.000Z',
  ],
  ['seconds recur', at('daily', '2024-01-01T09:00:30.500Z'), '2024-01-03T10:00Z', '2024-01-04T09:00:30.500Z'],
  ['seconds before 1970 too', at('daily', '1969-12-31T09:00:30Z'), '2024-01-03T10:00Z', '2024-01-04T09:00:30.000Z'],
  ['weekly', at('weekly', '2024-01-01T09:00:00Z'), '2024-01-02T10:00Z', '2024-01-08T09:00:00.000Z'],
  [
    'the weekday is the local one',
    at('weekly', '2024-01-01T17:00:00Z', 'Asia/Taipei'),
    '2024-01-02T10:00Z',
    '2024-01-08T17:00:00.000Z',
  ],
  [
    'without clock changes',
    at('daily', '2099-10-02T01:00:00Z', 'Asia/Taipei'),
    '2099-10-02T01:00Z',
    '2099-10-03T01:00:00.000Z',
  ],
])('next occurrence: %s', (_name, recurrence, after, next) => {
  expect(nextOccurrence(recurrence, Date.parse(after))).toBe(next);
});
