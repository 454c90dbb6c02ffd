import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';

test('the language changes at once, by the keyboard alone, and a refusal is told beside it', async () => {
  const host = new FakeHost();
  const page = await openPage({ host });
  const language = page.getByRole('combobox', { name: 'Language / 語言' });
  const focused = () => language.evaluate((element) => element === document.activeElement);
  const choose = async (key: 'Home' | 'End', name: string) => {
    const highlighted = page.locator('[role=option]:focus');
    await page.keyboard.press('Enter');
    await highlighted.waitFor();
    await page.keyboard.press(key);
    await highlighted.getByText(name).waitFor(); // the list moves the focus a moment later
    await page.keyboard.press('Enter');
  };
  const { 'settings.update': update } = host.answers;
  let save = () => {};
  host.answers['settings.update'] = async (patch) => {
    await new Promise<void>((resolve) => {
      save = resolve;
    });
    return update?.(patch) ?? host.settings;
  };
  await language.focus();
  await choose('End', '繁體中文');
  await page.getByRole('status').getByText('Saving…').waitFor();
  await expect.poll(focused).toBe(true); // while it saves, too
  await page.keyboard.press('Enter');
  expect(await page.getByRole('option').count()).toBe(0);
  save();
  await page.getByRole('button', { name: '應用程式密碼' }).waitFor();
  expect(await page.locator('html').getAttribute('lang')).toBe('zh-TW');
  expect(await language.textContent()).toBe('繁體中文');

  expect(await focused()).toBe(true); // nothing more is needed to choose again
  host.answers['settings.update'] = () => refusal('SAVE_FAILED', 'settings.update');
  await choose('Home', '跟隨系統');
  await page.getByRole('alert').getByText('Settings could not be saved.').waitFor();
  expect(await language.textContent()).toBe('繁體中文');
  await photograph(page, host, 'language-refused');
});

test('without settings the window says why, and starts anew when it is shown again', async () => {
  const host = new FakeHost();
  const { 'settings.get': read } = host.answers;
  host.answers['settings.get'] = () => refusal('INTERNAL_ERROR', 'settings.get', 'The file is damaged.');
  const page = await openPage({ host });
  await page.getByRole('heading', { name: 'Unable to open workspace' }).waitFor();
  await page.getByText('The file is damaged.').waitFor();
  await photograph(page, host, 'no-settings');

  host.answers['settings.get'] = read;
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange', { bubbles: true })));
  await page.getByText('North campus').waitFor();
});

test('a screen whose file a new version has replaced comes with a fresh page', async () => {
  const page = await openPage({ mayFail: true });
  const file = '**/configuration-*.js';
  await page.route(file, (route) => route.fulfill({ status: 404 }));
  const tab = page.getByRole('tab', { name: 'Configuration' });
  await tab.click();
  const refused = page.getByRole('alert').filter({ hasText: 'This view could not be shown.' });
  await refused.waitFor();
  await page.unroute(file);
  await refused.getByRole('button', { name: 'Retry' }).click();
  await refused.waitFor({ state: 'detached' });
  await tab.click();
  await page.getByRole('dialog', { name: 'Configuration' }).waitFor();
});

test('the start-up check tells why it waits, and goes on after another try', async () => {
  const host = new FakeHost();
  const { 'provider.status': read } = host.answers;
  host.answers['provider.status'] = () => refusal('RUNTIME_UNAVAILABLE', 'provider.status');
  const page = await openPage({ host });
  const check = page.getByRole('region', { name: 'Model startup check' });
  await check.getByRole('alert').waitFor();
  await photograph(page, host, 'startup-check');
  host.answers['provider.status'] = read;
  await check.getByRole('button', { name: 'Retry setup check' }).click();
  await check.waitFor({ state: 'detached' });
});

test('a notification that leads nowhere says so until it is dismissed', async () => {
  const host = new FakeHost();
  const page = await openPage({ host });
  await expect.poll(() => host.calls.map(({ member }) => member)).toContain('desktopReady');
  host.send('onDesktopNavigate', { workspace: '/other', agentId: 'network-query', executionId: '' });
  const message = page.getByText('This notification belongs to another workspace.');
  await message.waitFor();
  await photograph(page, host, 'notification');
  await page.getByRole('button', { name: 'Dismiss notification message' }).click();
  await message.waitFor({ state: 'detached' });
});

test('the configuration opens over the page by the keyboard, and gives the focus back', async () => {
  const page = await openPage();
  const tab = page.getByRole('tab', { name: 'Configuration' });
  await tab.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Configuration' });
  await expect.poll(() => dialog.evaluate((element) => element.contains(document.activeElement))).toBe(true);
  await dialog.getByRole('button', { name: 'Cancel' }).press('Enter');
  await expect.poll(() => tab.evaluate((element) => element === document.activeElement)).toBe(true);
});
