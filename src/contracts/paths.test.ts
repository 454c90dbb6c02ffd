import { homedir, tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { dataDirectory, socketPath } from './paths.js';

const actual = process.platform;
const on = (platform: string) => Object.defineProperty(process, 'platform', { value: platform });
afterEach(() => {
  vi.unstubAllEnvs();
  on(actual);
});

test.each([
  ['linux', {}, join(homedir(), '.config', 'Ulmira')],
  ['linux', { XDG_CONFIG_HOME: '/etc/own' }, '/etc/own/Ulmira'],
  ['linux', { XDG_CONFIG_HOME: '/etc/own', RURAVO_DATA_DIR: '/data/./one/' }, '/data/one'],
  ['linux', { RURAVO_DATA_DIR: 'one' }, resolve('one')],
  ['darwin', { XDG_CONFIG_HOME: '/etc/own' }, join(homedir(), 'Library', 'Application Support', 'Ulmira')],
  ['win32', { APPDATA: '' }, join(homedir(), 'AppData', 'Roaming', 'Ulmira')],
  ['win32', { APPDATA: '/roaming' }, '/roaming/Ulmira'],
])('on %s with %j the data lies in %s', (platform, chosen, expected) => {
  on(platform);
  for (const [name, value] of Object.entries({ RURAVO_DATA_DIR: '', XDG_CONFIG_HOME: '', APPDATA: '', ...chosen })) {
    vi.stubEnv(name, value);
  }
  expect(dataDirectory()).toBe(expected);
});

test('the address depends on the data directory alone, however its path is written', () => {
  const address = socketPath('/data/one');
  expect(address).toMatch(new RegExp(`^${tmpdir()}/ruravo-[0-9a-f]{20}\\.sock$`));
  expect(socketPath('/data/./one/')).toBe(address);
  expect(socketPath('/data/two')).not.toBe(address);
  on('win32');
  expect(socketPath('/data/one')).toMatch(/^\\\\\.\\pipe\\ruravo-[0-9a-f]{20}$/);
});
