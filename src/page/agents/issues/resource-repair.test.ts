import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import type { ResourceIssueSchema } from '../../../contracts/agents/agent-state.js';
import { FakeAccounts } from '../../shared/accounts.fixture.js';
import { AgentsScreen } from '../agents-screen.fixture.js';
import { AgentHost, agentId } from '../settings/agent-host.fixture.js';

const unreadable: ResourceIssueSchema = {
  ...{ id: 'inputs.0', kind: 'inputs', resource: '/data/syslog', message: 'Skipped unavailable input "/data/syslog".' },
};

function openHost() {
  const host = new AgentHost();
  host.answers['agents.groups.list'] = () => ({ revision: 0, groups: [] });
  host.answers['schedules.list'] = () => ({ schedules: [] });
  host.answers['sessions.read'] = () => ({
    ...{ sessionId: null, revision: 'empty', messages: [], nextOffset: null, incomplete: false },
  });
  const accounts = new FakeAccounts(host);
  const ids = [accounts.add('mail', 'Network team'), accounts.add('sql', 'Inventory')] as const;
  return { host, accounts, ids };
}

test('a lost account is told of in the conversation until the user has heard it, and again when another one is lost', async () => {
  const { host, accounts, ids } = openHost();
  const page = await openPage({ host });
  accounts.assign('dar-idovad', ids, [unreadable]);
  const notice = page.getByRole('region', { name: 'Resource issues' });
  await page.getByRole('button', { name: 'Available connections' }).waitFor();
  expect(await notice.count()).toBe(0);

  accounts.allowed.delete(ids[0]);
  accounts.assign('dar-idovad', ids, [unreadable]);
  await notice.getByText('Network team').waitFor();
  await photograph(page, host, 'issues-notice');
  await notice.getByRole('button', { name: 'Hide notice' }).press('Enter');
  accounts.assign('dar-idovad', ids, [unreadable]);
  await page.getByRole('button', { name: 'Show resource issues' }).waitFor();
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Show resource issues');
  await photograph(page, host, 'issues-hidden');
  accounts.allowed.delete(ids[1]);
  accounts.assign('dar-idovad', ids, [unreadable]);
  await notice.getByText('Network team, Inventory').waitFor();

  await notice.getByRole('button', { name: 'Fix resource issues' }).press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Fix resource issues' });
  const item = (name: string) => dialog.getByRole('listitem').filter({ has: page.getByText(name, { exact: true }) });
  await item('/data/syslog').getByRole('button', { name: 'Reset file access' }).waitFor();
  await photograph(page, host, 'issues-repair');
  await item('Inventory').getByRole('button', { name: 'Fix connection / permissions' }).click();
  await dialog.waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: 'Resources', selected: true }).waitFor();
});

test('an agent is repaired from its row, which may be out of the list by then', async () => {
  const { host, accounts } = openHost();
  const [mail] = host.catalog.connections;
  const id = accounts.add('google', 'noc@example.com', mail?.id);
  const gone = '00000000-0000-4000-8000-0000000000ff';
  accounts.assign(agentId, [gone]);
  const agents = await new AgentsScreen(await openPage({ host })).open();
  const { page } = agents;
  await page.getByRole('button', { name: /^Needs setup/ }).click();
  const repair = agents.row('Uplinks').getByRole('button', { name: 'Fix resource issues' });
  await repair.waitFor();
  await photograph(page, host, 'issues-row');
  await repair.click();
  const dialog = page.getByRole('dialog', { name: 'Fix resource issues' });
  await dialog.getByText(gone).waitFor();
  expect(await dialog.getByRole('button', { name: 'Fix connection / permissions' }).count()).toBe(0);

  await dialog.getByRole('button', { name: 'Review enabled resources' }).last().click();
  const settings = page.getByRole('dialog', { name: 'Resource settings' });
  await settings.getByRole('checkbox', { name: 'noc@example.com' }).check();
  await page.keyboard.press('Escape');
  await photograph(page, host, 'issues-settings');
  const { update } = host;
  host.answers['agents.update'] = (input) => {
    accounts.assign(agentId, [id]);
    return update.call(host, input);
  };
  await settings.getByRole('button', { name: 'Save' }).click();
  await dialog.getByText('No resource issues detected.').waitFor();
  expect(host.updates).toMatchObject([{ agentId, expectedRevision: 4 }]);
  await agents.row('Uplinks').waitFor({ state: 'detached' });

  await dialog.getByRole('button', { name: 'Account permissions' }).click();
  await dialog.getByRole('button', { name: 'Connected accounts (1)' }).waitFor();
  await photograph(page, host, 'issues-accounts');
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
});

test('the status of an agent leads to what is to be checked, in words for its user', async () => {
  const { host, accounts } = openHost();
  const message = 'Required service tickets: connector.read. No destination account is assigned.';
  accounts.assign(agentId, [], [{ id: 'requirement:1', kind: 'connection', resource: 'Tickets', message }]);
  const agents = await new AgentsScreen(await openPage({ host })).open();
  await agents.row('Uplinks').getByRole('button', { name: 'Check setup' }).press('Enter');
  const item = agents.page.getByRole('dialog').getByRole('listitem').filter({ hasText: 'Tickets' });
  await item.getByText('Connect one, then choose it').waitFor();
  expect(await item.innerText()).not.toContain('destination');
});
