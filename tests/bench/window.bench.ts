import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { onTestFinished, test } from 'vitest';
import { findBrowser } from '../../src/platform/browser-program.js';
import { startDesktop } from '../kit/desktop.js';
import { compare, millisecondsOf } from './compare.js';

test('the window', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  const canBeUsed = async () => (await desktop.window('Ulmira')).getByText('My workspace').waitFor();

  const profile = await mkdtemp(join(tmpdir(), 'ulmira-window-'));
  onTestFinished(() => rm(profile, { recursive: true, maxRetries: 10 }));
  const options = { executablePath: await findBrowser(), args: ['--app=data:text/html,<p>Hello'] };
  const openEmptyWindow = async () => {
    const begin = performance.now();
    const browser = await chromium.launchPersistentContext(profile, options);
    await browser.pages()[0]?.getByText('Hello').waitFor();
    const time = performance.now() - begin;
    await browser.close();
    return time;
  };

  // The first start of a browser also furnishes its profile.
  await canBeUsed();
  await openEmptyWindow();
  await compare('start until the window can be used', {
    measured: async () => {
      await application.stop();
      return millisecondsOf(async () => {
        await application.start();
        await canBeUsed();
      });
    },
    baseline: openEmptyWindow,
    budget: '1.5 × an empty window',
    rounds: 5,
  });
});
