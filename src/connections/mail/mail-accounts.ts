import { z } from 'zod';
import { mailConnector } from '../../contracts/connections/mail.js';
import { type MailConfigurationSchema, MailSecretsSchema } from '../../contracts/connections/mail-configuration.js';
import type { Hindrance } from '../accounts/accounts.js';
import { UNLOCK_KEYRING } from '../connector-secrets.js';
import { replaceSecret } from '../replace-secret.js';
import type { TransportGround } from '../transport.js';
import { CHANGED, MailError } from './mail-error.js';
import type { ImapServer } from './server/imap.js';
import type { SmtpServer } from './server/smtp.thread.js';

const hindrances: Readonly<Record<Hindrance, string>> = {
  'connection-changed': CHANGED,
  disabled: 'Mail connection is disabled.',
  forbidden: 'Review application access for this mail capability.',
};

/** Passwords go to no other servers than those that they were saved for. */
const StoredSecretSchema = z.strictObject({ configuration: z.string(), passwords: MailSecretsSchema });

export interface MailAccess {
  readonly revision?: number;
  /** What the user must have approved. Only the test of the sign-in, which comes first, needs nothing. */
  readonly capability?: 'mail.read' | 'mail.send';
}

export interface MailAccount {
  readonly id: string;
  readonly revision: number;
  readonly config: MailConfigurationSchema;
}

/** The mail accounts of the user, with their passwords. */
export class MailAccounts {
  constructor(private readonly ground: Pick<TransportGround, 'accounts' | 'secrets'>) {}

  /** The account, if it may be used now. A wait may have changed that. */
  usable(id: string, access: MailAccess = {}): MailAccount {
    const { accounts } = this.ground;
    const { connectorId, mailConfiguration: config, revision } = accounts.get(id);
    if (connectorId !== mailConnector.id || !config) throw new MailError('Configure the mail server first.');
    const hindrance = accounts.hindrance(id, access);
    if (hindrance) throw new MailError(hindrances[hindrance]);
    return { id, revision, config };
  }

  async imapServer(account: MailAccount): Promise<ImapServer> {
    return { ...account.config.imap, password: (await this.#passwords(account)).imapPassword };
  }

  async smtpServer(account: MailAccount): Promise<SmtpServer> {
    const { smtp } = account.config;
    if (!smtp) throw new MailError('SMTP is not configured.');
    const { smtpPassword: password } = await this.#passwords(account);
    if (smtp.authentication === 'none' || password !== undefined) return { ...smtp, password };
    throw new MailError('Enter the SMTP password in the connection form.');
  }

  /** Signs the account out, so that nobody uses the new passwords before they were tested. */
  async savePasswords({ id, revision, config }: MailAccount, passwords: MailSecretsSchema): Promise<number> {
    const { secrets } = this.ground;
    if (!(await secrets.isAvailable())) {
      throw new MailError(`Secure credential storage unavailable. ${UNLOCK_KEYRING}`);
    }
    const secret = JSON.stringify({ configuration: JSON.stringify(config), passwords });
    return (await replaceSecret(this.ground, id, revision, secret)).revision;
  }

  async #passwords({ id, config }: MailAccount): Promise<MailSecretsSchema> {
    const stored = await this.ground.secrets.get(id);
    if (stored === null) throw new MailError('Enter mail passwords in the connection form.');
    const { configuration, passwords } = StoredSecretSchema.parse(JSON.parse(stored));
    if (configuration === JSON.stringify(config)) return passwords;
    throw new MailError('Server settings changed. Re-enter mail passwords before testing.');
  }
}
