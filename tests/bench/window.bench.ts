import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type Page } from 'playwright-core';
import { onTestFinished, test } from 'vitest';
import { findBrowser } from '../../src/platform/browser-program.js';
import { startDesktop } from '../kit/desktop.js';
import { noteMedians } from './compare.js';

const ROUNDS = 9;

test('the window', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  const profile = await mkdtemp(join(tmpdir(), 'ulmira-window-'));
  onTestFinished(() => rm(profile, { recursive: true, maxRetries: 10 }));
  const options = { executablePath: await findBrowser(), args: ['--app=data:text/html,<p>Hello'] };

  const shown: number[] = [];
  const used: number[] = [];
  const empty: number[] = [];
  // The first start of a browser also furnishes its profile, and shows nothing that it has kept.
  for (let round = -2; round < ROUNDS; round++) {
    await application.stop();
    const begin = Date.now();
    await application.start();
    await wait(1_500); // a driver would hold the page up; and it keeps for the next start what it shows first
    const page = await desktop.window('Ulmira');
    await page.locator('header:not([inert])').getByText('My workspace').waitFor();
    const times = [(await firstPaint(page)) - begin, (await markedTime(page, 'can be used')) - begin] as const;

    const emptyBegin = Date.now();
    const browser = await chromium.launchPersistentContext(profile, options);
    const [hello] = browser.pages();
    await hello?.getByText('Hello').waitFor();
    const time = hello ? (await firstPaint(hello)) - emptyBegin : Number.NaN;
    await browser.close();

    if (round < 0) continue;
    shown.push(times[0]);
    used.push(times[1]);
    empty.push(time);
  }
  noteMedians('start until the window shows something', shown, empty, '1.5 × an empty window');
  noteMedians('start until the window can be used', used, empty, '1.8 × an empty window');
});

/** By the page's own clock, afterwards. */
const firstPaint = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const painted = () => performance.getEntriesByName('first-contentful-paint')[0];
    while (!painted()) await new Promise(requestAnimationFrame);
    return performance.timeOrigin + (painted()?.startTime ?? Number.NaN);
  });

const markedTime = (page: Page, mark: string): Promise<number> =>
  page.evaluate(
    (mark) => performance.timeOrigin + (performance.getEntriesByName(mark)[0]?.startTime ?? Number.NaN),
    mark,
  );
