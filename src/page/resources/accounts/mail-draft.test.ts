/*
 * Checks the rules of the mail draft without a page: which fields stand in the way of saving, when
 * a draft counts as edited, and how the kind of login changes the other settings of a server. The
 * starting point is a saved account with a login on both servers, and a row of the table changes
 * part of its draft.
 */
import { expect, test } from 'vitest';
import {
  isEdited,
  type MailDraft,
  type MailServerSettings,
  mailDraftOf,
  mailObstacle,
  newSmtp,
  withAuthentication,
} from './mail-draft.js';
import type { SavedAccount } from './use-account.js';

const login = { security: 'tls', authentication: 'password', username: 'me' } as const;
const imap = { host: 'imap.example.com', port: 993, ...login };
const smtp = { host: 'smtp.example.com', port: 465, ...login };
/**
 * Made by the function itself and not written out, so that the user name is really gone.
 */
const relay = withAuthentication({ ...smtp, security: 'tls' }, 'none');
const saved: SavedAccount = {
  id: '00000000-0000-4000-8000-000000000002',
  connectorId: 'standard-mail',
  label: 'Work',
  mailConfiguration: { email: 'me@example.com', imap, smtp },
  revision: 1,
  enabled: true,
  auth: 'authorized',
  authorizationGeneration: 1,
  updatedAt: '2026-05-14T08:00:00.000Z',
};
const unchanged = mailDraftOf(saved);
/**
 * Gives the whole settings, because the test spreads this over the draft only one level deep. The
 * server alone would lose the email address and SMTP.
 */
const withImap = (part: Partial<MailServerSettings>): Partial<MailDraft> => ({
  settings: { ...unchanged.settings, imap: { ...imap, ...part } },
});
const withSmtp = (server?: MailServerSettings): Partial<MailDraft> => ({
  settings: { ...unchanged.settings, smtp: server },
});

// Only the first obstacle is reported. With another IMAP port both passwords are missing, yet just
// imap.password is expected; once that is typed, smtp.password follows. Typing only the SMTP
// password asks for the IMAP one, as they are stored as a pair.
test.each<[string, Partial<MailDraft>, string[]]>([
  ['nothing', {}, []],
  ['the name alone', { label: 'Home' }, []],
  ['a blank name', { label: ' ' }, ['label']],
  ['an empty port', withImap({ port: Number.NaN }), ['imap.port']],
  ['an empty server and user', withImap({ host: '', username: '' }), ['imap.host', 'imap.username']],
  ['a server with its port', withImap({ host: 'imap.example.com:993' }), ['imap.host']],
  ['SMTP as it begins', withSmtp(newSmtp), ['smtp.host', 'smtp.username']],
  ['certificates beyond what fits', withImap({ ca: 'c'.repeat(6_000) }), ['imap.ca']],
  ['a server', withImap({ port: 143 }), ['imap.password']],
  ['a server and one password', { ...withImap({ port: 143 }), imapPassword: 'x' }, ['smtp.password']],
  ['a server and both passwords', { ...withImap({ port: 143 }), imapPassword: 'x', smtpPassword: 'y' }, []],
  ['the IMAP password', { imapPassword: 'x' }, ['smtp.password']],
  ['the SMTP password', { smtpPassword: 'x' }, ['imap.password']],
  ['a relay without a login', { ...withSmtp(relay), imapPassword: 'x' }, []],
  ['no SMTP any more', { ...withSmtp(), imapPassword: 'x' }, []],
])('changing %s asks for what is missing', (_, typed, expected) => {
  const draft = { ...unchanged, ...typed };
  const faults = mailObstacle(draft, saved)?.faults ?? {};
  // The name has an entry even when it is fine, with the value false, so only the marked fields
  // are compared.
  expect(Object.keys(faults).filter((name) => faults[name])).toEqual(expected);
  // The row without changes is the only one that may count as unedited, so a new row has to differ
  // from the saved account.
  expect(isEdited(draft, saved)).toBe(Object.keys(typed).length > 0);
});

test('a name is saved without the blanks around it, and then nothing is left to save', () => {
  expect(isEdited({ ...unchanged, label: 'Work ' }, saved)).toBe(false);
});

test('a login is never sent in the open, and a relay without one has no user', () => {
  const open = { ...relay, security: 'none' } as const;
  expect(relay).not.toHaveProperty('username');
  // The relay had no encryption and no user. Taking up a login raises the first to starttls and
  // begins the second as empty text.
  expect(withAuthentication(open, 'app-password')).toMatchObject({ security: 'starttls', username: '' });
  expect(withAuthentication(relay, 'password')).toMatchObject({ security: 'tls' });
});
