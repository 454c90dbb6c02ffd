import { expect, test } from 'vitest';
import { analyse } from './analyse.js';
import { templateOf } from './template.js';

const linesOf = (...lines: string[]) => analyse({ form: 'lines', bytes: Buffer.from(lines.join('\n')) }, []);
const recordsOf = (...records: unknown[]) =>
  analyse({ form: 'records', bytes: Buffer.from(JSON.stringify(records)), sourceId: 'syslog-1' }, []);

test.each([
  [
    '<134>Jan  2 03:04:05 root-1 devicePolling[812]: Devices offline: 02-00-00-00-00-01',
    {
      ...{ priority: 134, severity: 6, timestampText: 'Jan  2 03:04:05', hostname: 'root-1', app: 'devicePolling' },
      message: 'devicePolling: Devices offline: 02-00-00-00-00-01',
      eventType: 'device.availability_changed',
    },
  ],
  [
    '<189>Jan  2 03:04:07 root-1 syslogd: [sw-core-01] [2026-01-02T03:04:06+08:00] Link Status: Port8 link is down.',
    {
      ...{ app: 'syslogd', embeddedSource: 'sw-core-01', embeddedTimestamp: '2026-01-02T03:04:06+08:00' },
      message: 'Link Status: Port8 link is down.',
      attributes: { interface: 'Port8', state: 'down' },
    },
  ],
  ['Jan 12 03:04:07 root-1 syslogd: [sw-1] Warm Start', { embeddedSource: 'sw-1', eventType: 'device.warm_started' }],
  ['Jan 12 03:04:07 root-1 collector: [sw-1] Warm Start', { app: 'collector', classification: 'unmatched' }],
  ['Jan 12 03:04:07 root-1 license:: LoadLicenseToQC', { eventType: 'license.load_started', app: 'license' }],
  ['Jan 12 03:04:07 root-1 license load error: none', { eventType: 'license.load_failed', app: undefined }],
  [
    '<165>1 2026-01-02T03:04:05.003Z root-1 collector 812 ID47 - cache rebuilt',
    {
      ...{ severity: 5, timestampText: '2026-01-02T03:04:05.003Z', hostname: 'root-1', app: 'collector' },
      message: 'cache rebuilt',
    },
  ],
  [
    '<165>1 - root-1 devicePolling - - [a b="]\\""][c] Devices online: 02:00:00:00:00:0a',
    { attributes: { state: 'online', devices: '02-00-00-00-00-0A' }, timestampText: undefined },
  ],
  [
    '2026-01-02T03:04:05.123456+01:00 core-1 sshd[812]: Connection closed',
    { timestampText: '2026-01-02T03:04:05.123456+01:00', hostname: 'core-1', app: 'sshd' },
  ],
  ['2026-01-02T03:04:05+0100 core-1 sshd[812]: Connection closed', { hostname: 'core-1', app: 'sshd' }],
  [
    'Jan 2 2026 03:04:05.123 sw-1 4711: link is down',
    { hostname: 'sw-1', app: undefined, message: '4711: link is down' },
  ],
  ['<999>Jan  2 03:04:05 root-1 a: b', { parseState: 'invalid', message: '<999>Jan  2 03:04:05 root-1 a: b' }],
  ['Dear diary', { parseState: 'invalid', classification: 'unmatched' }],
])('reads a line: %s', (line, expected) => {
  const [event] = linesOf(line).events;
  expect(event).toMatchObject({ raw: line, parseState: 'parsed', ...expected });
});

test('counts blank lines, and names a file by its bytes', () => {
  const { events, sourceId } = linesOf('', 'first\r', '   ', 'second');
  expect(sourceId).toMatch(/^file-[0-9a-f]{40}$/);
  expect(events.map(({ id, raw }) => [id, raw])).toEqual([
    [`${sourceId}:line:2`, 'first'],
    [`${sourceId}:line:4`, 'second'],
  ]);
});

test('further lines of a message belong to what said its beginning', () => {
  const trace = 'Jan 02 03:04:05 core-1 python3[8]: Traceback:';
  const { events, candidates } = linesOf(trace, `${' '.repeat(36)}line 7`, `${' '.repeat(36)}line 9`, '  odd');
  expect(events.map(({ app, message }) => [app, message])).toEqual([
    ['python3', 'python3: Traceback:'],
    ['python3', 'python3: line 7'],
    ['python3', 'python3: line 9'],
    [undefined, '  odd'],
  ]);
  expect(candidates.map(({ count }) => count)).toEqual([2, 1]);
});

test('reads records of the service, whichever way it tells severity and program', () => {
  const record = { Appname: 'devicePolling', Hostname: 'root-1', Message: 'Devices offline: gateway', Timestamp: 'T' };
  const { events } = recordsOf(
    { ...record, Severity: 3, Priority: 134 },
    { ...record, Severity: 'high', Priority: 134 },
    { Appname: 'syslogd', Message: '[sw-1] Warm Start' },
    { Appname: 'collector', Message: 'cache rebuilt' },
    { Hostname: 'root-1' },
    'text',
  );
  expect(events).toMatchObject([
    { severity: 3, classification: 'partial', upstreamTimestampText: 'T', attributes: { devices: 'gateway' } },
    { severity: 6, message: 'devicePolling: Devices offline: gateway' },
    { embeddedSource: 'sw-1', eventType: 'device.warm_started' },
    { message: 'cache rebuilt', classification: 'unmatched' },
    { parseState: 'invalid', raw: '{"Hostname":"root-1"}' },
    { parseState: 'invalid', raw: '"text"' },
  ]);
});

test.each([
  ['bytes that are no UTF-8', { form: 'lines', bytes: Buffer.from([0x61, 0xff]) }],
  ['more than 2 MiB', { form: 'lines', bytes: Buffer.alloc(2 ** 21 + 1, 'a') }],
  ['records that are no list', { form: 'records', bytes: Buffer.from('{}') }],
] as const)('refuses %s', (_, input) => {
  expect(() => analyse(input, [])).toThrow();
});

test('what could never be kept whole is unreadable, however severe', () => {
  const severe = (length: number) => `<131>Jan  2 03:04:05 root-1 license load error: ${'"'.repeat(length)}`;
  const { events } = linesOf(severe(40_000), severe(90_000));
  expect(events).toMatchObject([{ severity: 3, parseState: 'parsed' }, { parseState: 'invalid' }]);
  expect(events[1]?.severity).toBeUndefined();
});

test('messages of one form are one candidate, the most urgent first', () => {
  const line = (priority: number, text: string) => `<${priority}>Jan  2 03:04:05 root-1 ${text}`;
  const { candidates } = linesOf(
    line(134, 'collector[1]: read 10 rows in 3 s'),
    line(134, 'collector[2]: read 7 rows in 12 s'),
    line(132, 'poll: "a b" is late'),
    line(131, 'InsertDev: new device: gateway'),
    'unreadable 1',
  );
  expect(candidates).toMatchObject([
    { reason: 'partial', reviewPriority: 'high', relatedPatternIds: ['vopra.device.discovery'] },
    { template: 'poll: <text> is late', reviewPriority: 'medium' },
    { app: 'collector', template: 'collector: read <n> rows in <n> s', count: 2, reviewPriority: 'low' },
  ]);
  const again = linesOf(line(134, 'collector: read 1 rows in 1 s')).candidates;
  expect(again[0]?.id).toBe(candidates[2]?.id);
});

test('a template leaves out what varies', () => {
  const message = "10.0.0.1 to fe80::1:2 (02:00:00:aa:00:01) at 2026-01-02T03:04:05Z: 'x y' of deadbeef01 on Port8.";
  expect(templateOf(message)).toBe('<ip> to <ip> (<mac>) at <time>: <text> of <hex> on Port<n>.');
  expect(templateOf('MAC=02:00:00:aa:00:01:02:00:00:aa:00:02:08:00 SRC=10.0.0.1')).toBe('MAC=<mac> SRC=<ip>');
});
