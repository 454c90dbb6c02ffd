import { MailConfigurationSchema } from '../../../contracts/connections/mail-configuration.js';
import { type Faults, hasFaults } from '../../shared/kit/faults.js';
import { phrase } from '../../shared/language/translate.js';
import { isSame } from '../../shared/settings/use-draft.js';
import { addressFault } from './server-address.js';
import type { SavedAccount } from './use-account.js';

/** Either server. Reading mail always needs a login, and encryption. */
export type MailServerSettings = NonNullable<MailConfigurationSchema['smtp']>;
export type MailAuthentication = MailServerSettings['authentication'];

/** A mail account as it is typed. */
export interface MailDraft {
  label: string;
  settings: { email: string; imap: MailServerSettings; smtp?: MailServerSettings | undefined };
  imapPassword: string;
  smtpPassword: string;
}

const server = { host: '', authentication: 'password', username: '' } as const;
export const newSmtp: MailServerSettings = { ...server, port: 587, security: 'starttls' };
const newSettings: MailDraft['settings'] = { email: '', imap: { ...server, port: 993, security: 'tls' } };

/** An account that was begun in a conversation has no settings yet. */
export const mailDraftOf = (saved: SavedAccount | undefined): MailDraft => ({
  label: saved?.label ?? '',
  settings: saved?.mailConfiguration ?? newSettings,
  imapPassword: '',
  smtpPassword: '',
});

/** Without a login there is no user name; with one the line is always encrypted. */
export function withAuthentication(
  { username, ...others }: MailServerSettings,
  authentication: MailAuthentication,
): MailServerSettings {
  if (authentication === 'none') return { ...others, authentication };
  const security = others.security === 'none' ? 'starttls' : others.security;
  return { ...others, security, authentication, username: username ?? '' };
}

/** What is typed differs from what is saved, so that a test would try something else. */
export const isEdited = ({ label, settings, imapPassword, smtpPassword }: MailDraft, saved: SavedAccount): boolean =>
  label.trim() !== saved.label ||
  !isSame<unknown>(settings, saved.mailConfiguration) ||
  imapPassword !== '' ||
  smtpPassword !== '';

export interface Obstacle {
  text: string;
  /** Marks the fields that it is about. */
  faults: Faults;
}

/** Why the account cannot be saved yet. The passwords are stored as a pair, for exactly these servers. */
export function mailObstacle(draft: MailDraft, saved: SavedAccount | undefined): Obstacle | undefined {
  const { label, settings, imapPassword, smtpPassword } = draft;
  const { error } = MailConfigurationSchema.safeParse(settings);
  const marked = (error?.issues ?? []).map(({ path }) => [path.join('.') || 'imap.ca', true]); // only that can be so long
  const faults: Faults = {
    label: !label.trim(),
    ...Object.fromEntries(marked),
    ...hostFault('imap', settings.imap),
    ...hostFault('smtp', settings.smtp),
  };
  if (hasFaults(faults)) {
    return { text: phrase('Complete the connection name, email, server, port and username fields.'), faults };
  }
  const isOther = !saved || !isSame<unknown>(settings, saved.mailConfiguration);
  if ((isOther || smtpPassword) && !imapPassword) {
    const text = phrase('Enter the IMAP password. After changing server settings, re-enter both passwords.');
    return { text, faults: { 'imap.password': true } };
  }
  const needsLogin = settings.smtp !== undefined && settings.smtp.authentication !== 'none';
  if ((isOther || imapPassword) && needsLogin && !smtpPassword) {
    const text = phrase('Enter the SMTP password, or select no-login relay.');
    return { text, faults: { 'smtp.password': true } };
  }
  return undefined;
}

/** Says more than that the field is wrong, where something is in it. */
function hostFault(kind: 'imap' | 'smtp', typed: MailServerSettings | undefined): Faults {
  const fault = typed && addressFault(typed.host);
  return fault ? { [`${kind}.host`]: fault } : {};
}
