import { phrase, t } from '../../../shared/language/translate.js';

/** As the account's own page in "Resources" says it. */
const names = new Map([
  ['mail.read', phrase('Read mail through IMAP')],
  ['mail.send', phrase('Prepare and send mail through SMTP')],
  ['database.read', phrase('Read database schema and query data')],
  ['vopra.manage', phrase('Inspect and manage network devices')],
  ['gmail.read', phrase('Read Gmail')],
  ['calendar.read', phrase('Read Calendar')],
  ['drive.read', phrase('Read Drive')],
  ['connector.read', phrase('Read data of this service')],
  ['connector.write', phrase('Prepare changes at this service')],
]);

/** The catalogue of resources has only the ids of capabilities. */
export function capabilityName({ id, label }: { readonly id: string; readonly label: string }): string {
  const name = names.get(id);
  return name ? t(name) : label;
}
