import { expect, test } from 'vitest';
import { analyse } from './analyse.js';
import { stateLinks, timeOf } from './event-times.js';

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
