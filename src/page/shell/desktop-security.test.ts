import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../tests/kit/browser.js';
import { FakeHost, refusal } from '../shared/bridge.fixture.js';

const size = { width: 460, height: 540 };
const sent = (host: FakeHost) => host.requests.filter(({ operation }) => operation !== 'desktop.status');

test('unlocks with the keyboard alone, in the language of its address', async () => {
  const host = new FakeHost();
  host.answers['desktop.unlock'] = ({ password }) =>
    password === 'right'
      ? host.desktop
      : refusal('INVALID_REQUEST', 'desktop.unlock', 'Incorrect application password.');
  const page = await openPage({ host, size, hash: '#desktopLock&uiLanguage=zh-TW' });
  await page.getByRole('heading', { name: '解鎖 Ulmira' }).waitFor();
  await photograph(page, host, 'unlock', [size]);

  const password = page.getByLabel('目前密碼');
  await expect.poll(() => password.evaluate((field) => field === document.activeElement)).toBe(true);
  await page.keyboard.press('Enter');
  expect(sent(host)).toEqual([]); // an empty field sends nothing
  await page.keyboard.type('wrong');
  await page.keyboard.press('Enter');
  await page.getByRole('alert').getByText('Incorrect application password.').waitFor();
  await photograph(page, host, 'unlock-refused', [size]);
  expect(await password.inputValue()).toBe('wrong');
  await password.fill('right');
  await page.keyboard.press('Enter');
  await expect.poll(() => password.inputValue()).toBe('');
});

test('sets the first password, with nothing else to fill in', async () => {
  const host = new FakeHost();
  host.answers['desktop.password'] = () => host.desktop;
  const page = await openPage({ host, size, hash: '#desktopSecurity&uiLanguage=en' });
  await page.getByLabel('New password').fill('secret');
  await page.getByLabel('Confirm password').fill('secret ');
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('alert').getByText('Passwords do not match.').waitFor();
  await photograph(page, host, 'first-password', [size]);
  expect(await page.getByLabel('Current password').count()).toBe(0);
  expect(sent(host)).toEqual([]);

  await page.getByLabel('Confirm password').fill('secret');
  const closed = page.waitForEvent('close');
  await page.getByRole('button', { name: 'Save' }).click();
  await closed;
  expect(sent(host)).toEqual([
    { operation: 'desktop.password', input: { currentPassword: '', newPassword: 'secret' } },
  ]);
});

test('removes a password without asking for a new one', async () => {
  const host = new FakeHost();
  host.desktop.passwordSet = true;
  host.answers['desktop.password'] = () => refusal('INVALID_REQUEST', 'desktop.password');
  const page = await openPage({ host, size, hash: '#desktopSecurity&uiLanguage=en' });
  await page.getByLabel('Current password').fill('secret');
  await photograph(page, host, 'password', [size]);
  await page.getByLabel('Remove application password').check();
  expect(await page.getByLabel('New password').count()).toBe(0);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByRole('alert').waitFor();
  expect(sent(host)).toEqual([
    { operation: 'desktop.password', input: { currentPassword: 'secret', newPassword: null } },
  ]);
  const closed = page.waitForEvent('close');
  await page.keyboard.press('Escape').catch(() => {}); // the window is gone before the key is up
  await closed;
});

test('stays closed to submits while nothing is known of the password, but can be left', async () => {
  const host = new FakeHost();
  host.answers['desktop.status'] = () => Promise.reject(new Error('gone'));
  const page = await openPage({ host, size, hash: '#desktopLock&uiLanguage=en' });
  expect(await page.getByRole('button', { name: 'Unlock' }).isDisabled()).toBe(true);
  const closed = page.waitForEvent('close');
  await page.getByRole('button', { name: 'Hide' }).click();
  await closed;
});
