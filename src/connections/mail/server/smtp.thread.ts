import { once } from 'node:events';
import { connect as connectPlainly, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import { createTransport } from 'nodemailer';
import type { MailDraftSchema } from '../../../contracts/connections/mail.js';
import type { MailConfigurationSchema } from '../../../contracts/connections/mail-configuration.js';
import { threadWork } from '../../../kernel/threads/thread-work.js';
import { explainConnection } from './explain-connection.js';

export type SmtpServer = NonNullable<MailConfigurationSchema['smtp']> & { readonly password: string | undefined };

const CONNECT_MS = 10_000;

/**
 * The mail client alone would ask a name server for the address, and nobody else: it would wait for a slow one, also where
 * this computer knows the name by itself.
 */
async function openSocket({ host, port, security, ca }: SmtpServer): Promise<Socket> {
  const isSecure = security === 'tls';
  const place = { host, port };
  const socket = isSecure
    ? connectSecurely({ ...place, rejectUnauthorized: true, ...(ca && { ca }) })
    : connectPlainly(place);
  const tooLate = Object.assign(new Error('No server answers.'), { code: 'ETIMEDOUT' });
  const timer = setTimeout(() => socket.destroy(tooLate), CONNECT_MS);
  try {
    await once(socket, isSecure ? 'secureConnect' : 'connect');
    return socket;
  } finally {
    clearTimeout(timer);
  }
}

const connect = (server: SmtpServer) => {
  const { host, port, security, ca, authentication, username, password } = server;
  return createTransport({
    getSocket: (_, callback) =>
      void openSocket(server).then(
        (connection) => callback(null, { connection, secured: security === 'tls' }),
        (error) => callback(error),
      ),
    host,
    port,
    secure: security === 'tls',
    requireTLS: security === 'starttls',
    ignoreTLS: security === 'none',
    tls: { rejectUnauthorized: true, ...(ca && { ca }) },
    // Without the force a server that does not speak of signing in would get the mail all the same.
    ...(authentication !== 'none' && { auth: { user: username, pass: password }, forceAuth: true }),
    logger: false,
    disableFileAccess: true,
    disableUrlAccess: true,
    connectionTimeout: CONNECT_MS,
    greetingTimeout: 10_000,
    socketTimeout: 20_000,
  });
};

/** Greets the server and signs in, and sends nothing. */
async function checkSending(server: SmtpServer): Promise<void> {
  await connect(server).verify().catch(explainConnection('SMTP'));
}

export type Submitted = Pick<MailDraftSchema, 'accepted' | 'rejected'>;

/** Undefined when the server has not taken the message. Where that is not certain, it throws. */
async function submit(
  server: SmtpServer,
  { draftId, from, to, subject, text }: MailDraftSchema,
): Promise<Submitted | undefined> {
  const letter = { from, to, text, subject: literally(subject), messageId: `<${draftId}@ulmira.local>` };
  const transport = connect(server);
  let isLetIn = false;
  transport.use('stream', ({ message }, done) => {
    message.processFunc((source) => {
      isLetIn = true; // nobody asks for the source before
      return source;
    });
    done();
  });
  try {
    const { accepted, rejected } = await transport.sendMail({ ...letter, envelope: { from, to } });
    return { accepted: accepted.map(String), rejected: rejected.map(String) };
  } catch (error) {
    if (!isLetIn || refusals.has(Object(error).code)) return undefined;
    throw error;
  }
}

/** The server has said that it does not take the sender, any of the recipients, or the message. */
const refusals: ReadonlySet<unknown> = new Set(['EENVELOPE', 'EMESSAGE']);

/** What looks like an encoded word would be shown as another text than the one that the user has read. */
const literally = (subject: string): string =>
  subject.includes('=?')
    ? [...subject.matchAll(/.{1,10}/gsu)]
        .map(([part]) => `=?UTF-8?B?${Buffer.from(part).toString('base64')}?=`)
        .join(' ')
    : subject;

export const work = threadWork({ checkSending, submit });
