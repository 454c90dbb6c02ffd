import { readdir } from 'node:fs/promises';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { openDesktop } from './open-desktop.js';
import { scratch } from './programs.fixture.js';

let directory: string;
beforeAll(async () => {
  directory = await scratch();
});
afterEach(() => vi.unstubAllEnvs());

function open(env: Record<string, string | undefined>, say = (_: string) => {}) {
  const none = { DISPLAY: undefined, WAYLAND_DISPLAY: undefined, DBUS_SESSION_BUS_ADDRESS: undefined };
  for (const [name, value] of Object.entries({ ...none, ...env })) vi.stubEnv(name, value);
  return openDesktop({
    name: 'Ulmira',
    directory,
    page: '/dev/null/nowhere',
    bridge: { name: 'ruravo', requests: [], events: [] },
    host: { onCall: async () => null, onOpen: () => {} },
    outside: () => undefined,
    say,
  });
}

test.runIf(process.platform === 'linux')(
  'without a display the windows are opened unseen, and one line says so',
  async () => {
    const said: string[] = [];
    const say = (line: string) => void said.push(line);
    expect(open({ RURAVO_DESKTOP: undefined }, say).mode).toBe('headless');
    expect(said).toEqual([expect.stringContaining('no display')]);
    expect(open({ RURAVO_DESKTOP: 'headless', DISPLAY: ':0' }, say).mode).toBe('headless');
    expect(open({ RURAVO_DESKTOP: '', DISPLAY: ':0' }, say).mode).toBe('window');
    expect(said).toHaveLength(1);
    expect(() => open({ RURAVO_DESKTOP: 'none' })).toThrow('it can be window, headless or off');
  },
);

test('a host without windows starts no browser', async () => {
  const { mode, windows, close } = open({ RURAVO_DESKTOP: 'off' });
  expect(mode).toBe('off');
  const window = windows.open({ name: 'main', width: 800, height: 600 });
  await expect(window.opened).rejects.toThrow('RURAVO_DESKTOP is off');
  expect(window).toMatchObject({ closed: true, visible: false });
  await close();
  expect(await readdir(directory)).toEqual([]);
});
