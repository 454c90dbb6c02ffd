import { expect, test } from 'vitest';
import { analyse } from './analyse.js';
import { happenedAt, stateLinks, timeOf } from './event-times.js';

/** Each change of one port: when, and what its switch says of it. */
function linked(...changes: [second: number, state: 'up' | 'down', port?: number][]) {
  const lines = changes.map(([second, state, port = 8]) => {
    const time = new Date(Date.UTC(2026, 0, 2, 3, 4, second)).toISOString().replace('Z', '+00:00');
    const text = state === 'down' ? 'link is down.' : 'link is up, duplex=Full, speed=1000';
    return `Jan  2 03:04:05 root-1 syslogd: [sw-1] [${time}] Link Status: Port${port} ${text}`;
  });
  const { events } = analyse({ form: 'lines', bytes: Buffer.from(lines.join('\n')) }, []);
  const links = stateLinks(events);
  return events.map((event) => timeOf(event, links, ({ line }) => String(line)));
}

test('joins the changes of a port by its own clock', () => {
  expect(linked([40, 'up'], [10, 'down'], [20, 'down', 9])).toMatchObject([
    { previousEventId: '2', previousState: 'down', elapsedSeconds: '30' },
    { timeBasis: 'embedded-explicit-offset', outerTimeText: 'Jan  2 03:04:05' },
    {},
  ]);
});

test.each([
  [[10, 20, 20, 30], 0],
  [[10, 20, 30], 2],
  [[20, 20, 30, 40], 1],
])('ties of %j leave %i links', (seconds, count) => {
  const times = linked(...seconds.map((second): [number, 'up'] => [second, 'up']));
  expect(times.filter(({ previousEventId }) => previousEventId)).toHaveLength(count);
});

test('a log of the first minutes of a year is of that year, wherever it is saved', () => {
  const at = (text: string) => happenedAt({ outerTimeText: text }, '2026-12-31T23:30:00.000Z', '+08:00');
  expect(['Dec 31 23:59:00', 'Jan  1 07:29:00'].map(at)).toEqual([
    '2026-12-31T15:59:00.000Z',
    '2026-12-31T23:29:00.000Z',
  ]);
});

test.each([
  [{ eventTime: '2025-12-30T04:00:00+08:00', outerTimeText: 'Jan  2 03:04:05' }, '2025-12-29T20:00:00.000Z'],
  [{ outerTimeText: '2025-12-30T03:04:05.123456+0100' }, '2025-12-30T02:04:05.123Z'],
  [{ outerTimeText: '2025-12-30T03:04:05,123Z' }, '2025-12-30T03:04:05.123Z'],
  [{ outerTimeText: 'Jan  2 03:04:05' }, '2026-01-02T02:04:05.000Z'],
  [{ outerTimeText: 'Dec 30 03:04:05.5' }, '2025-12-30T02:04:05.500Z'],
  [{ outerTimeText: 'Dec 30 2024 03:04:05' }, '2024-12-30T02:04:05.000Z'],
  [{ upstreamTimestampText: 'now' }, null],
  [{}, null],
])('%j, saved in January 2026 and asked for in Berlin, was at %s', (time, at) => {
  expect(happenedAt(time, '2026-01-02T12:00:00.000Z', '+01:00')).toBe(at);
});
