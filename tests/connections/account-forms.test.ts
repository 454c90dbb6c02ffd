import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { postgresPrograms, startPostgres } from '../../src/connections/databases/postgres-server.fixture.js';
import { imapPassword, smtpPassword, startImap, startSmtp } from '../../src/connections/mail/mail-servers.fixture.js';
import { openTestHost } from '../../src/host/host.fixture.js';
import { photograph } from '../kit/browser.js';
import { openLiveWindow } from './live-window.js';

/** The page of connections over a real host, as somebody without a mouse uses it. */
async function openConnections() {
  vi.stubEnv('NODE_OPTIONS', `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`);
  const real = await openTestHost();
  const { page, host } = await openLiveWindow(real.desktop);
  await page.getByRole('tab', { name: 'Resources' }).click();
  return { ...real, page, host, form: new AccountForm(page) };
}

class AccountForm {
  constructor(readonly page: Page) {}

  button(name: string) {
    return this.page.getByRole('button', { name, exact: true });
  }
  /** Once the last action is over: until then a button does nothing. */
  press(name: string) {
    return this.page.getByRole('button', { name, exact: true, disabled: false }).press('Enter');
  }
  async fill(fields: Readonly<Record<string, string>>) {
    for (const [label, text] of Object.entries(fields)) await this.page.getByLabel(label).fill(text);
  }
  async choose(field: string, option: string) {
    await this.page.getByRole('combobox', { name: field }).press('Enter');
    await this.page.getByRole('option', { name: option, exact: true }).press('Enter');
  }
  /** How the last action went. */
  async says(text: string, role: 'status' | 'alert' = 'status') {
    await this.page.getByRole(role).getByText(text).waitFor();
  }
  async remove() {
    await this.press('Service status & maintenance');
    await this.press('Remove connection');
    await this.press('Delete account');
    await this.page.getByRole('dialog').getByRole('button', { name: 'Delete account' }).press('Enter');
  }
}

test('a database file is added, tested, allowed, read and removed', async () => {
  const { page, host, form, directory, data } = await openConnections();
  const path = join(directory, 'library.db');
  new DatabaseSync(path).close();
  await form.press('Add database');
  await form.choose('Database engine', 'SQLite');
  await form.press('Save connection');
  await form.says('Complete or correct the highlighted fields.', 'alert');
  await photograph(page, host, 'database-faults');
  host.object.pickPaths = async () => [join(directory, 'none.db')];
  await form.press('Choose SQLite file');
  await expect.poll(() => page.getByLabel('SQLite file path').inputValue()).toContain('none.db');
  expect(await page.getByText('This field is required.').count()).toBe(1); // for the name alone
  await form.fill({ 'Connection name': 'Library' });
  await form.press('Save connection');
  await form.button('All connections').waitFor();
  await form.says('Settings saved. Test connection next.');
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Save connection'); // as before
  await form.press('Test connection');
  await form.says('Database operation failed. Check configuration and access.', 'alert');

  await form.fill({ 'SQLite file path': path });
  await form.press('Save connection');
  await form.says('Settings saved.');
  await form.press('Test connection');
  await form.says('Connection verified.');
  await form.press('Test read access');
  await form.says('forbidden', 'alert');
  await form.press('Allow');
  await form.button('Disallow').waitFor();
  await page.getByRole('alert').waitFor({ state: 'detached' });
  await form.press('Test read access');
  await form.says('Read test passed. SELECT 1 returned 1.');
  await photograph(page, host, 'database-read');
  await form.press('Disallow');
  await form.button('Allow').waitFor();
  await page.getByText('Read test passed.').waitFor({ state: 'detached' });
  await form.press('Test connection');
  await form.says('Connection verified.');
  await form.remove();
  await form.button('Add database').waitFor();
  expect(await data('connections.list', {})).toMatchObject({ connections: [] });
});

test.runIf(postgresPrograms)(
  'saving again after a failure changes the account that is there, or makes it anew',
  async () => {
    const server = await startPostgres(postgresPrograms ?? '');
    onTestFinished(server.close);
    const { page, host, form, data } = await openConnections();
    const pause = (expectedRevision: number, enabled: boolean) =>
      data('plugins.configure', { id: 'sql-databases', expectedRevision, enabled });
    await pause(1, false);
    await form.press('Add database');
    const { database, username, port } = server.config;
    await form.fill({
      ...{
        'Connection name': 'Lab',
        Host: '127.0.0.1',
        'Port (': `${port}`,
        'Database (': database,
        Username: username,
      },
      Password: server.password,
    });
    await form.choose('TLS', 'Disabled (local test only)');
    await photograph(page, host, 'database-server');
    for (const _ of [1, 2]) {
      await form.press('Save connection');
      await form.says('disabled', 'alert');
    }
    await pause(2, true);
    await form.press('Save connection');
    await form.says('Read its current state before retrying.', 'alert'); // it is read by then

    const { connections } = await data('connections.list', {});
    expect(connections).toHaveLength(1);
    const [{ id, revision: expectedRevision }] = connections;
    await data('connections.remove', { id, expectedRevision, confirm: true });
    await form.press('Save connection');
    await form.says('Connection was not found.', 'alert');
    await form.press('Save connection');
    await form.says('Settings saved.');
    await form.press('Test connection');
    await form.says('Connection verified.');
    expect((await data('connections.list', {})).connections).toMatchObject([{ label: 'Lab', auth: 'authorized' }]);
  },
);

test('a mailbox is connected through every failure, and sends what the user has read', async () => {
  const imap = await startImap();
  const refused = 'nobody@example.com';
  const smtp = await startSmtp({
    onRcptTo: ({ address }, _session, answer) => answer(address === refused ? new Error('No such user') : null),
  });
  const { page, host, form, data } = await openConnections();
  await form.press('Add mail account');
  await form.press('Save connection');
  await form.says('Complete the connection name, email, server, port and username fields.', 'alert');
  await photograph(page, host, 'mail-incomplete');
  const [email, server] = ['me@example.com', 'localhost'];
  await form.fill({ 'Connection name': 'Work', 'Email address': email, 'IMAP server': server, 'IMAP port': '1' });
  await form.fill({ 'IMAP username': email, 'IMAP CA certificate': imap.config.ca });
  await form.fill({ 'IMAP password': imapPassword });
  await page.getByLabel('Enable optional SMTP sending').press('Space');
  await form.choose('SMTP connection security', 'TLS');
  await form.fill({ 'SMTP server': server, 'SMTP port': `${smtp.config.port}`, 'SMTP username': email });
  await form.fill({ 'SMTP CA certificate': smtp.config.ca, 'SMTP password': smtpPassword });
  await form.press('Save connection');
  await form.button('All connections').waitFor();
  await form.says('Settings saved.');
  await form.press('Test connection');
  await form.says('IMAP: No server answers there.', 'alert');

  const enter = async (passwords: readonly [string, string]) => {
    await form.fill({ 'IMAP password': passwords[0], 'SMTP password': passwords[1] });
    await form.press('Save connection');
    await form.says('Settings saved.');
    await form.press('Test connection');
  };
  await form.fill({ 'IMAP port': `${imap.config.port}` });
  await enter(['wrong', smtpPassword]);
  await form.says('IMAP: The server refused the user name or the password.', 'alert');
  await enter([imapPassword, 'wrong']);
  await form.says('SMTP: The server refused the user name or the password.');
  await enter([imapPassword, smtpPassword]);
  await form.says('Mail connection verified.');

  const { connections } = await data('connections.list', {});
  const [{ id, revision: expectedRevision }] = connections;
  await data('connections.configure', { id, expectedRevision, enabled: true }); // as another window would
  await form.press('Test connection');
  await form.says('Connection changed. Refresh and retry.', 'alert');
  await form.press('Test connection');
  await form.says('Mail connection verified.');
  await page.getByLabel('Prepare and send mail through SMTP').press('Space');
  await form.press('Allow');
  await form.button('Disallow').waitFor();
  await form.press('Test read access');
  await form.says('IMAP read access verified.');

  const send = async (to: string) => {
    await data('mail.prepare', { id, to: [to], subject: 'Minutes', text: 'As agreed:\n  — nothing' });
    await form.press('Refresh mail draft');
    await page.getByText('Submission status: prepared').waitFor();
    await photograph(page, host, 'mail-draft');
    await form.press('Confirm and send this email');
  };
  await send(refused);
  await form.says('Nothing was sent', 'alert');
  await page.getByText('Submission status: prepared').waitFor();
  await send('ada@example.com');
  await page.getByText('Accepted: ada@example.com').waitFor();
  expect(smtp.received).toMatchObject([{ to: ['ada@example.com'] }]);
  await photograph(page, host, 'mail-sent');
});
