import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { refusal } from '../../shared/bridge.fixture.js';
import type { Data } from '../../shared/operations.js';
import { ConnectionsHost, integration } from './connections-host.fixture.js';

async function open(host: ConnectionsHost) {
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  return page;
}

const saved = (page: Page, label: string) =>
  page.getByRole('article', { name: `Saved connection ${label}`, exact: true });
const focused = (page: Page) => page.evaluate(() => document.activeElement?.textContent);

test('the keyboard opens an account, allows it, withdraws that, and comes back to where it was', async () => {
  const host = new ConnectionsHost();
  host.integrations.push(integration('vopra'));
  const { id } = host.add({ connectorId: 'vopra', label: 'VOPRA' });
  const page = await open(host);
  await saved(page, 'VOPRA').getByText('Access needed').waitFor();
  await photograph(page, host, 'connections');

  await page.getByRole('button', { name: 'Manage VOPRA' }).press('Enter');
  await page.getByRole('region', { name: 'Connection VOPRA' }).waitFor();
  await photograph(page, host, 'connections-vopra');
  await page.getByRole('button', { name: 'Allow', exact: true, disabled: false }).press('Enter');
  await page.getByText('App access allowed; assign accounts in Agent Settings').waitFor();
  await expect.poll(() => focused(page)).toBe('Open the settings of…'); // a second Enter takes nothing back
  await expect.poll(() => page.getByLabel('Read mail through IMAP').isDisabled()).toBe(true);

  const disallow = page.getByRole('button', { name: 'Disallow', exact: true, disabled: false });
  await disallow.waitFor();
  host.account(id).revision = 7; // somebody else has changed the account
  await disallow.press('Enter');
  await page.getByRole('alert').getByText('Connection or page changed.').waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('Allow this connection for the app').waitFor();

  await page.getByRole('button', { name: 'All connections' }).press('Enter');
  await saved(page, 'VOPRA').waitFor();
  await expect.poll(() => focused(page)).toBe('Manage VOPRA');
});

const impact = 'a'.repeat(64);
test('an account is removed only as the user has just seen it', async () => {
  const host = new ConnectionsHost();
  const { id } = host.add({ label: 'Work' });
  host.add({ label: 'Home' });
  const agent = { id: 'reporter', name: 'Reporter', revision: 1, removeConnector: true };
  const assistant = { ...agent, id: 'dar-idovad', name: 'Ask vopras' };
  const preview: Data<'connections.removal.preview'> = {
    ...{ id, kind: 'connection', label: 'Work', impact },
    ...{
      agents: [agent, assistant],
      schedules: [{ id: 's', name: 'Every morning' }],
      blocker: 'Finish or stop active Agent work.',
    },
  };
  host.answers['connections.removal.preview'] = () => preview;
  const changed = 'Removal impact changed. Review the affected Agents again.';
  host.answers['connections.removal.commit'] = (input) => {
    if (input.impact !== preview.impact) return refusal('CONNECTION_CONFLICT', 'connections.removal.commit', changed);
    host.accounts.shift();
    return { id, removed: true };
  };
  const page = await open(host);
  await saved(page, 'Work').getByRole('button', { name: 'Delete account' }).click();
  const dialog = page.getByRole('dialog', { name: 'Delete account' });
  const button = (name: string) => dialog.getByRole('button', { name });
  await dialog.getByText('Reporter — service tool also removed').waitFor();
  await dialog.getByText('Ask Ulmira — service tool also removed').waitFor();
  await photograph(page, host, 'connections-removal');
  expect(await button('Delete account').isDisabled()).toBe(true);

  preview.blocker = null;
  await button('Refresh impact').click();
  await expect.poll(() => button('Delete account').isEnabled()).toBe(true);
  preview.impact = 'b'.repeat(64);
  await button('Delete account').click();
  await dialog.getByRole('alert').getByText(changed).waitFor();
  expect(await button('Delete account').isDisabled()).toBe(true);
  await button('Refresh impact').click();
  await dialog.getByText('Every morning').waitFor();
  await button('Delete account').click();
  await saved(page, 'Work').waitFor({ state: 'detached' });
  await dialog.waitFor({ state: 'detached' });
  expect(await saved(page, 'Home').count()).toBe(1);
});

test('an account that an agent misses opens from its conversation, whatever section was in view', async () => {
  const host = new ConnectionsHost();
  const { id } = host.add({ connectorId: 'vopra', label: 'VOPRA' });
  const issue = { id, kind: 'connection', resource: 'VOPRA', message: 'Sign in.', connectionId: id } as const;
  host.states['dar-idovad'] = { resourceIssues: [{ ...issue, affectsSelectedAccount: true }] };
  const page = await open(host);
  await saved(page, 'VOPRA').waitFor();
  await page.getByRole('button', { name: 'Tools', exact: true }).click();
  await page.getByRole('heading', { name: 'Built-in tools' }).waitFor();
  await page.getByRole('tab', { name: 'Chat' }).click();
  await page.getByRole('button', { name: 'Fix resource issues' }).press('Enter');
  await page.getByRole('button', { name: 'Fix connection / permissions' }).press('Enter');
  await page.getByRole('region', { name: 'Connection VOPRA' }).waitFor();
  await expect.poll(() => focused(page)).toMatch(/^All connections/);
});

test('a removal under way cannot be left', async () => {
  const host = new ConnectionsHost();
  host.add({ label: 'Work' });
  host.answers['connections.removal.preview'] = () => new Promise(() => {});
  const page = await open(host);
  await saved(page, 'Work').getByRole('button', { name: 'Delete account' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'Working…' }).waitFor();
  await page.keyboard.press('Escape');
  await page.keyboard.press('Enter');
  await page.mouse.click(5, 5);
  expect(await dialog.count()).toBe(1);
});

test('a refused pause says why until the next action, a failed reading until the next good one', async () => {
  const host = new ConnectionsHost();
  host.add();
  host.answers['plugins.configure'] = () => refusal('CONNECTION_CONFLICT', 'plugins.configure');
  const page = await open(host);
  await page.getByRole('button', { name: 'Advanced settings' }).click();
  await photograph(page, host, 'connections-advanced');
  await page.getByRole('button', { name: 'Pause integration' }).first().click();
  const alert = page.getByRole('alert');
  await alert.getByText('Connection or page changed.').waitFor();

  const plugins = host.answers['plugins.list'];
  host.answers['plugins.list'] = () => refusal('EXECUTION_BUSY', 'plugins.list');
  await page.getByRole('button', { name: 'Refresh status' }).click();
  await alert.getByText('Connections could not be refreshed.', { exact: true }).waitFor();
  expect(await saved(page, 'Account 1').count()).toBe(1);
  host.answers['plugins.list'] = plugins;
  await alert.waitFor({ state: 'detached' });
});
