import { expect, test } from 'vitest';
import { devicesIn } from './inventory.js';

test('a device is known by its hardware, else by its address', () => {
  const text = `[
    {"mac": "aa:bb:cc:00:11:22", "ipaddress": "10.0.0.1", "isonline": true},
    {"mac": "AABBCC001123", "isonline": "false"},
    {"mac": "00-00-00-00-00-00", "ipaddress": "10.0.0.2"},
    {"mac": "none", "ipaddress": "10.0.0.3", "isonline": null}
  ]`;
  expect(devicesIn(text).map(({ deviceId, online, record }) => [deviceId, online, record.isonline])).toEqual([
    ['AA-BB-CC-00-11-22', 'online', 'true'],
    ['AA-BB-CC-00-11-23', 'offline', 'false'],
    ['10.0.0.2', 'unknown', ''],
    ['10.0.0.3', 'unknown', ''],
  ]);
});

test('every value is kept as its text, to the last digit', () => {
  const values =
    '"status": 12345678901234567890, "kernel": 1.0, "tagged": [1.50, "2\\"3"], "ap": {"a": -1e3}, "type": "4.0"';
  const [device] = devicesIn(`[{"ipaddress": "10.0.0.1", ${values}, "secret": "x"}]`);
  expect(device?.record).toMatchObject({
    ...{ status: '12345678901234567890', kernel: '1.0', tagged: '[1.50,"2\\"3"]', ap: '{"a":-1e3}', type: '4.0' },
    ...{ hostname: '', agentVersion: '' },
  });
  expect(device?.record).not.toHaveProperty('secret');
});

test.each([
  ['{}', 'no list'],
  ['[{"mac": "aa:bb:cc:00:11:22"', 'JSON'],
  ['[{"hostname": "a"}]', 'Entry 1'],
  ['[7]', 'Entry 1'],
  ['[{"ipaddress": "10.0.0.1"}, {"ipaddress": "10.0.0.1"}]', '10.0.0.1 twice'],
  [JSON.stringify(Array.from({ length: 50_001 }, (_, n) => ({ ipaddress: `${n}` }))), '50001 devices'],
])('refuses the whole inventory: %.60s', (text, reason) => {
  expect(() => devicesIn(text)).toThrow(reason);
});
