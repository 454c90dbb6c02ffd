import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { GoogleHost } from './google-host.fixture.js';

const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

test('an account is signed in, checked and disconnected with the keyboard alone', async () => {
  const host = new GoogleHost();
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Continue setup').press('Enter');
  await photograph(page, host, 'google-new');
  await page.getByLabel('Drive').press('Space');
  await button('Sign in with Google').press('Enter');
  await page.getByText('Finish signing in in your browser.').waitFor();
  expect(host.requests.findLast(({ operation }) => operation === 'connections.login')?.input).toMatchObject({
    expectedRevision: 1,
    capabilities: ['gmail.read', 'calendar.read'],
  });
  await photograph(page, host, 'google-waiting');
  await button('Cancel sign-in').press('Enter');
  await page.getByText('Sign-in cancelled.').waitFor();
  await button('Sign in with Google').press('Enter');
  await page.getByText('Finish signing in in your browser.').waitFor();
  host.move('succeeded');
  await page.getByRole('heading', { name: 'ana@north.example' }).waitFor();
  await photograph(page, host, 'google-signed-in');
  await button('Service status & maintenance').press('Enter');
  await button('Check services').press('Enter');
  await page.getByText('Verified').first().waitFor();
  await photograph(page, host, 'google-checked');

  const { 'connections.disconnect': disconnect } = host.answers;
  host.answers['connections.disconnect'] = () => refusal('CONNECTOR_UNAVAILABLE', 'connections.disconnect');
  await button('Disconnect').press('Enter');
  await button('Disconnect this account').press('Enter');
  await page.getByRole('alertdialog').getByText('The requested connector is not available').waitFor();
  await photograph(page, host, 'google-disconnect');
  Object.assign(host.answers, { 'connections.disconnect': disconnect });
  await button('Disconnect this account').press('Enter');
  await button('Sign in with Google').waitFor();
  await expect.poll(() => focused(page)).toBe('Disconnect');
});

test('while nobody knows of a sign-in none can begin, and a refused change says why', async () => {
  const host = new GoogleHost();
  const { 'connections.login.status': readStatus } = host.answers;
  host.answers['connections.login.status'] = () => refusal('CONNECTOR_UNAVAILABLE', 'connections.login.status');
  host.integrations.length = 0; // as without a client file
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByText('save the file of your Google OAuth client').waitFor();
  await button('Continue setup').press('Enter');
  const unread = page.getByText('The requested connector is not available');
  await unread.waitFor();
  expect(await page.getByText('This integration is paused').count()).toBe(0);
  expect(await button('Sign in with Google').isDisabled()).toBe(true);
  Object.assign(host.answers, { 'connections.login.status': readStatus });
  await unread.waitFor({ state: 'detached' });
  expect(await button('Sign in with Google').isEnabled()).toBe(true);

  await button('Account name').press('Enter');
  const name = page.getByRole('textbox', { name: 'Account name' });
  await name.fill(' Google account ');
  expect(await button('Save name').isDisabled()).toBe(true);
  await name.fill(' Work ');
  host.google.revision++; // somebody else was faster
  await name.press('Enter');
  await page.getByText('Connection or page changed.').waitFor();
  const save = async () => {
    await name.press('Enter');
    return host.google.label;
  };
  await expect.poll(save, { timeout: 10_000, interval: 200 }).toBe('Work'); // once the account has been read again
  await page.getByRole('heading', { name: 'Work' }).waitFor();
  await name.fill('Home');
  await button('Save name').press('Enter');
  await page.getByRole('heading', { name: 'Home' }).waitFor();
  expect(await focused(page)).toBe('Save name');
});
