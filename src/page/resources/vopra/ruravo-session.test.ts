/*
 * Plays one user through the session entry and its dialog against a host whose answers share a
 * single status variable. Login and logout change that variable and the status operation reads it,
 * so the page sees the same session whichever way it asks. The steps build on each other: a
 * refusal, a sign in, an expiry noticed on focus, and a sign out.
 */
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import type { ruravOtatus } from '../../../contracts/connections/vopra-status.js';
import { refusal } from '../../shared/bridge.fixture.js';
import { ConnectionsHost, integration } from '../connections/connections-host.fixture.js';

const session: Exclude<ruravOtatus, { state: 'signed-out' }> = {
  state: 'signed-in',
  account: 'ada',
  rootUrl: 'http://vopra.example',
  expiry: '14 May 2026, 18:00',
  rootReachable: true,
};

test('the user signs in after a refusal, and out again; the password never stays', async () => {
  const host = new ConnectionsHost();
  host.integrations.push(integration('vopra'));
  host.add({ connectorId: 'vopra', label: 'VOPRA' });
  let status: ruravOtatus = { state: 'signed-out' };
  Object.assign(host.answers, {
    'vopra.auth.status': () => status,
    'vopra.auth.login': ({ password }) => {
      // The spaces belong to the password, so a trimmed one would be refused.
      if (password !== ' secret ') return refusal('VOPRA_AUTH_FAILED', 'vopra.auth.login');
      status = session;
      return status;
    },
    'vopra.auth.logout': () => {
      status = { state: 'signed-out' };
      return status;
    },
  } satisfies ConnectionsHost['answers']);
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const dialog = page.getByRole('dialog', { name: 'VOPRA connection' });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Manage VOPRA').press('Enter');
  await button('Sign in to VOPRA').press('Enter');
  // Typed at the keyboard without choosing a field, so the dialog has to open with the focus in
  // the URL field.
  await page.keyboard.type(' http://vopra.example ');
  await dialog.getByLabel('Account').fill('ada ');
  await dialog.getByLabel('Password').fill('wrong');
  await page.keyboard.press('Enter');
  await dialog.getByRole('alert').getByText('VOPRA rejected the sign in.').waitFor();
  await photograph(page, host, 'vopra-refused');
  await page.keyboard.press('Escape');
  await button('Sign in to VOPRA').press('Enter');
  // The password and the alert are gone after reopening, but URL and account are not filled in
  // again: the next sign in relies on their being kept.
  expect(await dialog.getByLabel('Password').inputValue()).toBe('');
  expect(await dialog.getByRole('alert').count()).toBe(0);
  await dialog.getByLabel('Password').fill(' secret ');
  await button('Sign in').press('Enter');
  await button('VOPRA · ada').waitFor();
  // The last login, since the refused one was recorded as well.
  const sent = host.requests.findLast(({ operation }) => operation === 'vopra.auth.login')?.input;
  expect(sent).toEqual({ rootUrl: 'http://vopra.example', account: 'ada', password: ' secret ' });

  status = { ...session, state: 'expired' };
  // The session has expired behind the page's back; the focus event makes it read again.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')));
  await button('VOPRA session expired').press('Enter');
  await photograph(page, host, 'vopra-expired');
  await button('Sign out').press('Enter');
  await button('Sign in to VOPRA').waitFor();
});
