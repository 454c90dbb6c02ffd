import { expect, test } from 'vitest';
import { openPage } from '../../../../tests/kit/browser.js';
import { fakeAgent } from '../../shared/bridge.fixture.js';
import { ConnectionsHost, capability } from '../connections/connections-host.fixture.js';

test('an account that changes while its access is being read is read once more', async () => {
  const host = new ConnectionsHost();
  const account = host.add();
  host.answers['connections.configure'] = ({ enabled = true }) =>
    Object.assign(account, { enabled, revision: account.revision + 1 });
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Manage').press('Enter');
  await page.getByLabel('Read mail through IMAP').waitFor();
  await button('Service status & maintenance').press('Enter');

  let release = () => {};
  const isLate = new Promise<void>((resolve) => {
    release = resolve;
  });
  host.answers['connections.inspect'] = async ({ id, section = 'summary' }) => {
    const answer = { connection: host.account(id), section, capabilities: host.capabilities, nextCursor: null };
    if (section === 'capabilities') await isLate;
    return answer;
  };
  await button('Pause connection').dblclick({ delay: 100 }); // "Enable connection" takes its place meanwhile
  await button('Enable connection').waitFor();
  host.capabilities = [capability('mail.send', 'Prepare and send mail through SMTP')];
  await button('Enable connection').press('Enter');
  await button('Pause connection').waitFor();
  release();
  await page.getByLabel('Prepare and send mail through SMTP').waitFor();
  expect(await page.getByLabel('Read mail through IMAP').count()).toBe(0);
});

test('the agents to which an account can be given are told apart, also when two have one name', async () => {
  const host = new ConnectionsHost();
  host.allowed.add(host.add().id);
  host.agents.push(
    ...['11111111', '22222222'].map((end) => fakeAgent({ id: `minutes-${end}`, name: 'Minutes' })),
    fakeAgent({ id: 'travel', name: 'Travel' }),
  );
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByRole('button', { name: 'Manage', exact: true }).press('Enter');
  await page.getByLabel('Which Agent shall use it?').press('Enter');
  await page.getByRole('option').first().waitFor();
  const options = await page.getByRole('option').allTextContents();
  expect(options.slice(-3)).toEqual(['Minutes · 11111111', 'Minutes · 22222222', 'Travel']);
});
