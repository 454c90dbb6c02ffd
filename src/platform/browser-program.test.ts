import { writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { Browser } from './browser.js';
import { findBrowsers, snapFolder, startAny } from './browser-program.js';
import { scratch } from './programs.fixture.js';

const node = process.execPath;

test('the chosen browser is taken, else those that are installed, else the user learns what to do', () => {
  expect(findBrowsers(node, ['/missing'])).toEqual([node]);
  expect(findBrowsers('', ['/missing', node, '/bin/sh'])).toEqual([node, '/bin/sh']);
  expect(() => findBrowsers('/missing', [node])).toThrow('RURAVO_BROWSER names /missing');
  expect(() => findBrowsers('', ['/missing'])).toThrow(/none is installed\. Install /);
});

test.skipIf(process.platform === 'win32')(
  'the next browser is tried where a company forbids one to listen, and the reason is told when there is none',
  async () => {
    const profile = await scratch();
    const forbidden = join(profile, 'forbidden');
    const words = 'DevTools remote debugging is disallowed by the system admin.';
    await writeFile(forbidden, `#!/bin/sh\necho "${words}" >&2\nexec sleep 600\n`, { mode: 0o700 });
    const start = (program: string) => Browser.start({ program, profile, headless: true });

    const browser = await startAny(start, [forbidden, ...findBrowsers()]);
    await browser.close();
    await expect(startAny(start, [forbidden])).rejects.toThrow('policy RemoteDebuggingAllowed');
  },
);

test.skipIf(process.platform === 'win32')('of a browser that stays silent, the user learns what to do', async () => {
  const profile = await scratch();
  const program = join(profile, 'silent');
  await writeFile(program, '#!/bin/sh\necho "Some noise." >&2\nexec sleep 600\n', { mode: 0o700 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const failure = Browser.spawn({ program, profile, headless: true }).failure();
  vi.advanceTimersByTime(60_000);
  vi.useRealTimers();
  expect(await failure).toContain('name another browser in RURAVO_BROWSER');
});

test('a browser that is a snap keeps its profile where it may write', () => {
  expect(snapFolder(['/snap/bin/chromium'])).toBe(join(homedir(), 'snap/chromium/common'));
  expect(snapFolder(['/usr/bin/chromium'])).toBeUndefined();
});
