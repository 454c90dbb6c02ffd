import { HostRefusal } from '../../shared/bridge.js';
import { phrase, t } from '../../shared/language/translate.js';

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

/** For `catch`: names the fields that the host has refused as the form does. */
export function namingFields(failure: unknown): never {
  const refused = failure instanceof HostRefusal ? failure.failure.invalidParameters : [];
  if (!(failure instanceof HostRefusal) || refused.length === 0) throw failure;
  const names = refused.map((path) => {
    const name = fieldNames.get(path.split('.').at(-1) ?? '');
    return name ? t(name) : path;
  });
  throw new Error(`${t('Check these fields:')} ${names.join(', ')}. ${failure.message}`);
}
