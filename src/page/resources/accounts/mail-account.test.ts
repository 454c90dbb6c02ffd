import { expect, test } from 'vitest';
import { openPage, photograph } from '../../../../tests/kit/browser.js';
import { ConnectionsHost } from '../connections/connections-host.fixture.js';

test('an account that was left during a test opens as it is by then, with what the test came to', async () => {
  const host = new ConnectionsHost();
  const server = { host: 'mail.example.com', port: 993, security: 'tls', username: 'me', authentication: 'password' };
  const account = host.add({ mailConfiguration: { email: 'me@example.com', imap: server } } as never);
  // Does nothing until the page asks for the test. Only then does it become the function that lets
  // the pending answer through.
  let end = () => {};
  host.answers['mail.test'] = () =>
    new Promise((resolve) => {
      end = () => resolve({ smtpError: 'SMTP check failed.' } as never);
    });
  const page = await openPage({ host });
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await button('Manage').press('Enter');
  await button('Test connection').press('Enter');
  // The page is left only once the test is visibly running.
  await button('Testing…').waitFor();
  await button('All connections').press('Enter');
  // Counted before the test ends, so that the poll below notices only reads that come after it.
  const reads = host.count('connections.inspect');
  end();
  await expect.poll(() => host.count('connections.inspect')).toBeGreaterThan(reads);
  // The change is made at the host alone, so the new name can appear only if the page reads the
  // account again.
  account.label = 'Renamed elsewhere';
  await page.getByText('Renamed elsewhere').waitFor();
  await button('Manage').press('Enter');
  await page.getByRole('status').getByText('SMTP check failed.').waitFor();
  expect(await page.getByLabel('Connection name').inputValue()).toBe('Renamed elsewhere');
});

test('the form opens with the draft that waits, and with what may have gone out when the application ended', async () => {
  const host = new ConnectionsHost();
  const server = { host: 'mail.example.com', port: 993, security: 'tls', username: 'me', authentication: 'password' };
  host.add({ mailConfiguration: { email: 'me@example.com', imap: server, smtp: server } } as never);
  // This message has another id and another recipient than the draft below, so the notice cannot
  // have come from that draft.
  const doubtful = [{ draftId: '1', to: ['ada@example.com'], startedAt: '2027-01-01T10:00:00.000Z' }];
  const people = { from: 'me@example.com', to: ['berta@example.com'], accepted: [], rejected: [] };
  const draft = {
    draftId: '2',
    revision: 1,
    state: 'prepared',
    subject: 'Roses',
    text: 'I will be at home.',
    ...people,
  };
  host.answers['mail.drafts'] = () => ({ drafts: [draft as never], doubtful });
  const page = await openPage({ host });
  await page.getByRole('tab', { name: 'Resources' }).click();
  await page.getByRole('button', { name: 'Manage', exact: true }).press('Enter');
  const notice = page.getByRole('status').getByText('An email to ada@example.com was being sent');
  await notice.scrollIntoViewIfNeeded();
  // Both the notice and the draft must be there before the picture is taken.
  await page.getByText('I will be at home.').waitFor();
  await photograph(page, host, 'mail-doubtful');
});
