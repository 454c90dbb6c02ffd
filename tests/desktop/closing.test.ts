import { readlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startDesktop } from '../kit/desktop.js';

const patience = { timeout: 30_000 };

test('a closed window opens again with what was typed in it', async () => {
  const desktop = await startDesktop({ OPENROUTER_API_KEY: 'not a real one' });
  const { application } = desktop;
  const main = await desktop.window('Ulmira');
  await main.getByRole('textbox').fill('half a sentence');
  await main.close();
  await expect.poll(() => application.ask('desktop.status'), patience).toMatchObject({ visible: false });
  expect(await application.ask('desktop.show')).toMatchObject({ visible: true });
  const textbox = (await desktop.window('Ulmira')).getByRole('textbox');
  await expect.poll(() => textbox.inputValue(), patience).toBe('half a sentence');
});

test('closing the window ends an application that should not keep running', async () => {
  const desktop = await startDesktop();
  const { application } = desktop;
  const main = await desktop.window('Ulmira');
  await application.ask('settings.update', { desktop: { keepRunning: false } });
  await main.close();
  expect(await application.ended).toBe(0);
});

test('without a browser, or when it dies, only the window is missing', async () => {
  const { application } = await startDesktop({ RURAVO_BROWSER: '/dev/null/nowhere' });
  const reason = 'RURAVO_BROWSER names /dev/null/nowhere, which is not a program.';
  expect(await application.refusal('desktop.show')).toMatchObject({ message: expect.stringContaining(reason) });
  expect(application.output.split('\n').filter((line) => line === reason)).toHaveLength(1);

  const desktop = await startDesktop();
  const main = await desktop.window('Ulmira');
  const lock = await readlink(join(desktop.application.directory, 'browser/SingletonLock'));
  process.kill(Number(lock.split('-').pop()), 'SIGKILL');
  await expect.poll(() => main.isClosed(), patience).toBe(true);
  expect(await desktop.application.ask('desktop.show')).toMatchObject({ visible: true });
  await (await desktop.window('Ulmira')).getByText('My workspace').waitFor();
});
