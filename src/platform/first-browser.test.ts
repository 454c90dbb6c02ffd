import { mkdtemp, readlink, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { windowArguments } from './blank-page.js';
import { Browser } from './browser.js';
import { findBrowser } from './browser-program.js';
import { browserProfile } from './desktop-mode.js';
import { beginFirstBrowser, endFirstBrowser, startBrowser } from './first-browser.js';
import { WindowPlaces } from './window-places.js';

test('the browser that was begun is taken by who wants the same, ended for others, and never begun twice', async () => {
  const directory = await mkdtemp(join(tmpdir(), 'ulmira-first-'));
  onTestFinished(() => rm(directory, { recursive: true, force: true, maxRetries: 10 }));
  vi.stubEnv('RURAVO_DESKTOP', 'headless');
  vi.stubEnv('RURAVO_DESKTOP_DEBUG_PORT', '');
  const profile = browserProfile(directory);
  const owner = () => readlink(join(profile, 'SingletonLock')).catch(() => undefined);
  const wanted = (name: string) => ({ profile, headless: true, args: windowArguments(name, undefined) });
  const program = await findBrowser();

  await beginFirstBrowser(directory, 'main'); // a new profile has to be furnished first
  expect(await owner()).toBeUndefined();
  await new WindowPlaces(profile).prepare('main', { width: 800, height: 600 });

  const spawn = vi.spyOn(Browser, 'spawn');
  await Promise.all([beginFirstBrowser(directory, 'main'), beginFirstBrowser(directory, 'main')]); // two starts at once
  expect(spawn).toHaveBeenCalledTimes(1);
  const begun = await vi.waitFor(async () => (await owner()) ?? expect.fail('not begun'));
  const same = await startBrowser({ program, ...wanted('main') });
  expect(await owner()).toBe(begun);
  await beginFirstBrowser(directory, 'main'); // somebody has the profile
  await endFirstBrowser();
  expect(await owner()).toBe(begun);
  await same.close();

  await beginFirstBrowser(directory, 'main');
  const unwanted = await vi.waitFor(async () => (await owner()) ?? expect.fail('not begun'));
  const other = await startBrowser({ program, ...wanted('desktopLock') });
  expect(await owner()).not.toBe(unwanted);
  await other.close();
});
