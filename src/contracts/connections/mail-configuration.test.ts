import { expect, test } from 'vitest';
import { MailConfigurationSchema } from './mail-configuration.js';

const imap = { host: 'imap.example.com', port: 993, security: 'tls', username: 'me', authentication: 'password' };
const relay = { host: '::1', port: 25, security: 'none', authentication: 'none' };
const configure = (fields: object) => MailConfigurationSchema.parse({ email: 'r&d@mail.example.com', imap, ...fields });

test.each<[string, object]>([
  ['reading only', {}],
  ['an open relay in the clear', { smtp: relay }],
  ['the same sign-in for sending', { smtp: imap }],
])('accepts %s', (_, fields) => {
  configure(fields);
});

const clear = 'Plaintext allowed only for unauthenticated relay';
test.each<[string, object, string]>([
  ['a password in the clear', { smtp: { ...relay, authentication: 'password', username: 'me' } }, clear],
  [
    'a sign-in without a name',
    { smtp: { ...relay, security: 'tls', authentication: 'app-password' } },
    'SMTP username required',
  ],
  ['IMAP in the clear', { imap: { ...imap, security: 'none' } }, 'security'],
  ['IMAP without a password', { imap: { ...imap, authentication: 'none' } }, 'authentication'],
  ['a user name of two lines', { imap: { ...imap, username: 'me\r\nyou' } }, 'single line'],
  ['a host in brackets', { imap: { ...imap, host: '[::1]' } }, 'host'],
  ['a host with a path', { imap: { ...imap, host: 'example.com/a' } }, 'host'],
  ['port 0', { imap: { ...imap, port: 0 } }, 'port'],
  ['port 65,536', { imap: { ...imap, port: 65_536 } }, 'port'],
  ['an address without a domain', { email: 'me@localhost' }, 'email'],
])('refuses %s', (_, fields, reason) => {
  expect(() => configure(fields)).toThrow(reason);
});

test('a configuration takes 6,000 bytes at most, whatever its fields allow', () => {
  const withAuthority = (ca: string) => configure({ imap: { ...imap, ca } });
  const room = 6_000 - Buffer.byteLength(JSON.stringify(withAuthority('')));
  withAuthority('ä'.repeat(1_000) + 'a'.repeat(room - 2_000));
  expect(() => withAuthority('ä'.repeat(1_000) + 'a'.repeat(room - 1_999))).toThrow(
    'Mail configuration must fit 6000 UTF-8 bytes',
  );
});
