/*
 * Turns a failed call to the host into an error that says what to check in the database form. It
 * goes from the specific to the general: a known code in the message gives advice, otherwise the
 * refused parameters are listed by their names in the form, and a failure that offers neither is
 * thrown on as it came.
 */
import { HostRefusal } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';

/**
 * The keys are the last part of a parameter path, so databaseConfiguration.host is found under
 * host.
 */
const fieldNames = new Map([
  ['label', phrase('Connection name')],
  ['host', phrase('Host')],
  ['port', phrase('Port')],
  ['database', phrase('Database')],
  ['username', phrase('Username')],
  ['path', phrase('SQLite file path')],
  ['ca', phrase('CA certificate (optional)')],
  ['tls', 'TLS'],
]);

/** By the code that the host gives for a database. */
const advice = new Map([
  ['sign-in-refused', phrase('The server refused the username or the password. Check both, then save and test again.')],
  [
    'certificate-not-trusted',
    phrase(
      "The server's certificate is not trusted. Check the host, or enter the CA certificate of your administrator.",
    ),
  ],
  ['encryption-failed', phrase('The server does not offer an encrypted connection here. Check port and TLS.')],
  ['server-unknown', phrase('There is no server of this name. Check the host.')],
  ['server-unreachable', phrase('No database server answers there. Check host and port, and whether it is running.')],
  ['database-unknown', phrase('The server has no database of this name. Check the database.')],
  [
    'credential-storage-unavailable',
    phrase(
      'This computer cannot keep the password. Unlock its keyring, or install one (on Linux GNOME Keyring or KWallet), and save again.',
    ),
  ],
  ['query-failed', phrase('The connection failed. Check host, port, database, username, password and TLS.')],
]);

/** For `catch`: says what to check, and names the fields that the host has refused as the form does. */
export function namingFields(failure: unknown): never {
  // Since nothing is ever returned, a call with this as its catch keeps the type of its successful
  // result.
  if (!(failure instanceof HostRefusal)) throw failure;
  // The code may stand anywhere in the message. If several occur, the first in the order of the
  // map wins.
  const known = [...advice].find(([code]) => failure.message.includes(code));
  if (known) throw new Error(`${t(known[1])} (${known[0]})`);
  const refused = failure.failure.invalidParameters;
  if (refused.length === 0) throw failure;
  const names = refused.map((path) => {
    const name = fieldNames.get(path.split('.').at(-1) ?? '');
    return name ? t(name) : path;
  });
  throw new Error(`${t('Check these fields:')} ${names.join(', ')}. ${failure.message}`);
}
