import { readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startDesktop } from '../kit/desktop.js';

const refused = { ok: false, error: { code: 'INVALID_REQUEST' } };

test('the page reads the settings and hears of their changes', async () => {
  const desktop = await startDesktop();
  const main = await desktop.window('Ulmira');
  await main.getByText('My workspace').waitFor();
  await desktop.application.ask('settings.update', { workspaceName: 'North campus' });
  await main.getByText('North campus').waitFor();
});

test('a window for one purpose may ask for nothing else', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  const main = await desktop.window('Ulmira');
  await main.getByText('My workspace').waitFor(); // a busy computer may load the page twice at first
  const open = () => void window.open('#outputPreview=lab%2Freport.md', '_blank');
  await main.evaluate(open);
  const preview = await desktop.window('report.md — Output');
  await application.ask('desktop.security');
  const password = await desktop.window('Application password');

  for (const page of [preview, password]) {
    expect(await page.evaluate(() => ruravo.invoke({ operation: 'settings.get', input: {} }))).toMatchObject(refused);
    await page.evaluate(open);
  }
  expect(await password.evaluate(() => ruravo.invoke({ operation: 'desktop.status', input: {} }))).toMatchObject({
    ok: true,
  });
  expect(await desktop.titles()).toHaveLength(3);
});

test('what locks hides the page, and only the password brings it back', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  const main = await desktop.window('Ulmira');
  await main.getByText('My workspace').waitFor();
  await main.evaluate(() => Object.assign(globalThis, { typed: 'half a sentence' }));
  await application.ask('desktop.password', { newPassword: 'cat' });
  await application.ask('desktop.lock');
  await main.getByText('My workspace').waitFor({ state: 'hidden' });
  expect(await main.evaluate(() => ruravo.invoke({ operation: 'settings.get', input: {} }))).toMatchObject(refused);

  await application.kill();
  await application.start();
  const unlock = await desktop.window('Unlock Ulmira');
  await unlock.getByLabel('Current password').fill('dog');
  await unlock.getByRole('button', { name: 'Unlock' }).click();
  await unlock.getByText('Incorrect application password.').waitFor();
  await unlock.getByLabel('Current password').fill('cat');
  await vi.waitFor(async () => {
    expect(await application.ask('desktop.status')).toMatchObject({ retryAfterSeconds: 0 });
  }, 30_000);
  await unlock.getByRole('button', { name: 'Unlock' }).click();
  await (await desktop.window('Ulmira')).getByText('My workspace').waitFor();
  expect(await desktop.titles()).toEqual(['Ulmira']);
});

test('the window opens again in the moment in which its browser dies', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  await (await desktop.window('Ulmira')).getByText('My workspace').waitFor();
  const lock = await readlink(join(application.directory, 'browser', 'SingletonLock'));
  process.kill(Number(lock.split('-').pop()), 'SIGKILL');
  await application.ask('desktop.show');
  await (await desktop.window('Ulmira')).getByText('My workspace').waitFor();
});
