import { expect, test } from 'vitest';
import { analyse } from '../analysis/analyse.js';
import { KeptRun } from '../run/kept-run.js';

const runOf = (...messages: string[]) =>
  new KeptRun(
    analyse(
      {
        form: 'lines',
        bytes: Buffer.from(messages.map((text) => text.replace('>', '>Jan  2 03:04:05 h ')).join('\n')),
      },
      [],
    ),
  );

/** Why the event of the only line has to be judged; with an exclamation mark, if it has to be kept. */
const reasonsOf = (message: string) =>
  [...runOf(message).requirements.values()].flatMap(({ kind, reasons, mustRetain }) =>
    kind === 'event' ? reasons.map((reason) => (mustRetain ? `${reason}!` : reason)) : [],
  );

const shutdown = (service: string, minutes: string) =>
  `<134>license error: ${service} will shut down after ${minutes} minutes,the reason is x`;

test.each([
  ['<134>license:: LoadLicenseToQC', []],
  ['<131>license:: LoadLicenseToQC', ['recognized-aggregate-eligible']],
  ['<131>InsertDev: new device: 02-00-00-00-00-01', ['severity-error-or-higher!']],
  ['<131>odd', ['candidate-representative!', 'severity-error-or-higher!']],
  ['<134>odd', ['candidate-representative']],
  ['odd', ['parse-failure']],
  ['<134>main: exiting main() root', ['root-exit!']],
  ['<131>main: exiting main() collector', ['recognized-aggregate-eligible']],
  ['<134>license error: root shut down,the reason is x', ['root-shutdown!']],
  [shutdown('root', '10'), ['root-shutdown-imminent!']],
  [shutdown('root', '11'), []],
  [shutdown('poll', '1'), []],
  ['<134>devicePolling: Devices offline: 02-00-00-00-00-01', ['device-availability!']],
  ['<131>service_inactive: EXITING the old service', ['candidate-representative', 'recognized-aggregate-eligible']],
])('%s must be judged for: %j', (message, reasons) => {
  expect(reasonsOf(message)).toEqual(reasons);
});

test('groups hold what is alike in all that counts, and what was not understood only with its own words', () => {
  const { groups } = runOf(
    '<131>store: lost 1',
    '<131>store: lost 1',
    '<131>store: lost 2',
    '<131>main: exiting main() a',
    '<131>main: exiting main() a',
    'odd',
    'odd',
  );
  expect(groups.map(({ events }) => events.map(({ line }) => line))).toEqual([[1, 2], [3], [4, 5], [6], [7]]);
});

test('all ups and downs of a port are one group, whatever else has a port of that name', () => {
  const says = (device: string, second: number, state: string) =>
    `<189>syslogd: [${device}] [2026-01-02T03:04:0${second}Z] Link Status: Port8 link is ${state}`;
  const [down, up] = ['down.', 'up, duplex=Full, speed=1000'];
  const changes = [down, up, down, up].flatMap((state, n) => [says('sw-1', n, state), says('sw-2', n, state)]);
  const { groups } = runOf(...changes, says('sw-3', 1, down));
  expect(groups.map(({ events, reasons }) => [events.map(({ line }) => line), reasons])).toEqual([
    [
      [1, 3, 5, 7],
      ['state-change-context', 'state-change'],
    ],
    [
      [2, 4, 6, 8],
      ['state-change-context', 'state-change'],
    ],
  ]);
});

test('what is pending counts, whether it had to be judged or not', () => {
  const run = runOf('<134>license:: LoadLicenseToQC', '<131>odd');
  const pending = run.analysis.events.map(({ id: eventId }) => ({
    ...({ eventId, retentionDecision: 'pending', reason: 'x' } as const),
  }));
  run.judgments = { retentionDecisions: pending, candidateDecisions: [] };
  expect(run.coverage.summary).toEqual({
    policyVersion: '2',
    required: 2,
    missing: 1,
    retentionRequired: 0,
    pending: 2,
  });
});
