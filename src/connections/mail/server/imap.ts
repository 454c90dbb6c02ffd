import { ImapFlow, type MailboxObject } from 'imapflow';
import type { MailConfigurationSchema } from '../../../contracts/connections/mail-configuration.js';
import { explainConnection } from './explain-connection.js';

/** Far above what any of our questions is answered with. A server that sends more is cut off. */
const MAX_BYTES = 2 ** 22;

export type ImapServer = MailConfigurationSchema['imap'] & { readonly password: string };

/** Signs in for one piece of work. */
export async function withImap<Answer>(
  { host, port, security, ca, username, password }: ImapServer,
  work: (client: ImapFlow) => Promise<Answer>,
): Promise<Answer> {
  const client = new ImapFlow({
    host,
    port,
    secure: security === 'tls',
    ...(security === 'starttls' && { doSTARTTLS: true }),
    tls: { rejectUnauthorized: true, ...(ca && { ca }) },
    auth: { user: username, pass: password },
    logger: false,
    disableAutoIdle: true,
    disableCompression: true,
    connectionTimeout: 10_000,
    greetingTimeout: 10_000,
    socketTimeout: 20_000,
    maxLineLength: MAX_BYTES,
    maxLiteralSize: MAX_BYTES,
    maxResponseSize: 2 * MAX_BYTES,
  });
  client.on('error', () => {}); // whoever waits for an answer hears of it
  try {
    await client.connect().catch(explainConnection('IMAP'));
    return await work(client);
  } finally {
    client.close();
  }
}

/** Changes nothing in the mailbox, not even what counts as recent there. */
export const openMailbox = (client: ImapFlow, mailbox: string): Promise<MailboxObject> =>
  client.mailboxOpen(mailbox, { readOnly: true });
