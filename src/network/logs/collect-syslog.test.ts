import { expect, test } from 'vitest';
import { noVopra } from '../../connections/service.js';
import { SyslogCollectSchema } from '../../contracts/network/syslog-collection.js';
import { collectSyslog } from './collect-syslog.js';

const signedIn = {
  state: 'signed-in',
  account: 'ann',
  rootUrl: 'https://root',
  expiry: '',
  rootReachable: true,
} as const;

/** A service where these people are signed in, one after the other. */
function collect(input: object, accounts = ['ann', 'ann']) {
  const asked: string[][] = [];
  const vopra = {
    ...noVopra,
    status: async () => ({ ...signedIn, account: accounts.shift() ?? 'nobody' }),
    commands: {
      async runForCollection(args: readonly string[]) {
        asked.push([...args]);
        return { status: 'succeeded', truncated: false, stdout: '[]' };
      },
    },
  };
  const { signal } = new AbortController();
  return { asked, collected: collectSyslog(vopra, SyslogCollectSchema.parse(input), signal) };
}

test('a window is asked for by the clock of the server', async () => {
  const window = { start: '2024-05-01T23:30:00Z', end: '2024-05-02T23:30:00Z', timeZone: 'Asia/Taipei' };
  const { asked, collected } = collect(window);
  const { collection } = await collected;
  expect(collection).toMatchObject({ requestedStart: window.start, filterStart: '2024/05/02 07:30:00' });
  expect(collection).not.toHaveProperty('recordLimit');
  expect(asked[0]?.join(' ')).toBe(
    'syslog list --number -1 --format json --start 2024/05/02 07:30:00 --end 2024/05/03 07:30:00',
  );
});

test.each([
  ['the clocks are changed', { start: '2026-03-29T00:00:00Z', end: '2026-03-29T02:00:00Z' }],
  ['nothing lies between', { start: '2026-03-01T00:00:00.100Z', end: '2026-03-01T00:00:00.900Z' }],
])('no window in which %s', async (_, window) => {
  const { asked, collected } = collect({ ...window, timeZone: 'Europe/Berlin' });
  await expect(collected).rejects.toThrow('cannot tell this window');
  expect(asked).toEqual([]);
});

test('nothing is kept of a collection during which somebody else has signed in', async () => {
  await expect(collect({}, ['ann', 'bob']).collected).rejects.toThrow('session changed');
});
