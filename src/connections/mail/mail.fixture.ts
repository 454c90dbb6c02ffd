import { dirname, join } from 'node:path';
import { onTestFinished } from 'vitest';
import { TestSecretStorage } from '../../../tests/kit/secret-storage.js';
import { type MailInput, mailInputs } from '../../contracts/connections/mail.js';
import type { MailConfigurationSchema } from '../../contracts/connections/mail-configuration.js';
import { accountId, openAccounts } from '../accounts/accounts.fixture.js';
import { ConnectorSecrets } from '../connector-secrets.js';
import { imapPassword, smtpPassword } from './mail-servers.fixture.js';
import { StandardMail } from './standard-mail.js';

/** A mail service with one account at these servers, which is signed in and approved for all agents. */
export async function openMail(servers: Pick<MailConfigurationSchema, 'imap' | 'smtp'>, patienceMs?: number) {
  const lab = await openAccounts();
  const { accounts } = lab;
  const secrets = new ConnectorSecrets(join(dirname(lab.path), 'secrets'), new TestSecretStorage());
  const mail = new StandardMail({ ...lab, secrets, directory: dirname(lab.path) }, patienceMs);
  onTestFinished(() => mail.close());

  const id = accountId(1);
  const mailConfiguration = { email: 'me@example.com', ...servers };
  await accounts.create({ id, connectorId: 'standard-mail', label: 'Work', mailConfiguration });
  const revisionNow = () => accounts.get(id).revision;
  const save = () => mail.saveCredentials({ id, expectedRevision: revisionNow(), imapPassword, smtpPassword });
  /** As after a test that found both servers at work. */
  const approve = async () => {
    const scopes = servers.smtp ? ['mail.read', 'mail.send'] : ['mail.read'];
    await accounts.reconcileSession(id, revisionNow(), 'a'.repeat(64), scopes);
    await accounts.approveApplication(id, revisionNow(), scopes);
  };
  await save();
  await approve();
  return {
    ...{ ...lab, id, mail, secrets, mailConfiguration, revisionNow, save, approve },
    search: (filters: Partial<MailInput<'mail.search'>> = {}) =>
      mail.search(mailInputs['mail.search'].parse({ id, ...filters })),
    read: (uid: number, uidValidity = '1') => mail.message(mailInputs['mail.message'].parse({ id, uid, uidValidity })),
  };
}
