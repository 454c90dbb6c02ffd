import { mail } from '../../contracts/connections/mail.js';
import { serve } from '../../contracts/serve.js';
import type { StandardMail } from '../mail/standard-mail.js';

export const mailHandlers = ({ transports }: { transports: { mail: StandardMail } }) =>
  serve(mail, {
    'mail.credentials.save': (input) => transports.mail.saveCredentials(input),
    'mail.test': (input, { signal }) => transports.mail.test(input, signal),
    'mail.folders': (input, { signal }) => transports.mail.folders(input, signal),
    'mail.search': (input, { signal }) => transports.mail.search(input, signal),
    'mail.message': (input, { signal }) => transports.mail.message(input, signal),
    'mail.prepare': (input) => transports.mail.prepare(input),
    'mail.drafts': (input) => transports.mail.drafts(input),
    // Once begun, it runs to its end, whatever becomes of who asked.
    'mail.send': (input) => transports.mail.send(input),
  });
