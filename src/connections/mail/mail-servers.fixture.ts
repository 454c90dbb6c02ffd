import { once } from 'node:events';
import { createRequire } from 'node:module';
import type { AddressInfo, Server, Socket } from 'node:net';
import { text } from 'node:stream/consumers';
import { SMTPServer, type SMTPServerOptions } from 'smtp-server';
import { onTestFinished } from 'vitest';
import { identity } from '../../../tests/kit/secure-server.js';
import type { MailConfigurationSchema } from '../../contracts/connections/mail-configuration.js';

interface ImapServer {
  readonly server: Server;
  readonly storage: Readonly<Record<string, Mailbox>>;
  listen(port: number): void;
  close(): void;
  setCommandHandler(command: string, handle: () => void): void;
}
interface Mailbox {
  uidnext?: number;
  uidvalidity?: number;
  messages?: Message[];
  separator?: string;
  folders?: Record<string, Mailbox>;
}
export interface Message {
  uid?: number;
  raw: string;
  flags?: string[];
  /** As the server notes it: "01-Jan-2027 10:00:00 +0000". */
  internaldate?: string;
}
const openImap: (options: object) => ImapServer = createRequire(import.meta.url)('hoodiecrow-imap');

/** Has the server say that it can search by age, of which it understands nothing. */
const within = (imap: { registerCapability(name: string): void }) => imap.registerCapability('WITHIN');

const user = 'me@example.com';
export const imapPassword = 'the open sesame of IMAP';
export const smtpPassword = 'the open sesame of SMTP';

const listening = async (server: Server): Promise<number> => {
  if (!server.listening) await once(server, 'listening');
  return (server.address() as AddressInfo).port;
};

/** An IMAP server with these messages in its INBOX until the test ends. */
export async function startImap(inbox: Mailbox = {}, folders: Record<string, Mailbox> = {}) {
  const imap = openImap({
    secureConnection: true,
    credentials: identity,
    plugins: ['ID', 'SASL-IR', 'AUTH-PLAIN', 'NAMESPACE', 'ENABLE', 'CONDSTORE', 'LITERALPLUS', 'SPECIAL-USE', within],
    users: { [user]: { password: imapPassword } },
    storage: { INBOX: inbox, '': { separator: '/', folders } },
  });
  imap.listen(0);
  onTestFinished(() => imap.close());
  const port = await listening(imap.server);
  return {
    inbox,
    /** Never answers this command. Resolves with the end of the connection on which it came. */
    silence: (command: string) =>
      new Promise<{ ended: Promise<unknown> }>((asked) => {
        const connections = new Set<Promise<unknown>>();
        imap.server.on('secureConnection', (socket) => connections.add(once(socket, 'close')));
        imap.setCommandHandler(command, () => asked({ ended: Promise.all(connections) }));
      }),
    config: {
      ...{ host: 'localhost', port, security: 'tls', ca: identity.cert },
      ...{ username: user, authentication: 'password' },
    } satisfies MailConfigurationSchema['imap'],
  };
}

/**
 * An SMTP server that keeps what it gets until the test ends. Instead of accepting a message, `answer` may say nothing, or
 * hang up.
 */
export async function startSmtp({
  answer = 'accept',
  ...options
}: SMTPServerOptions & { answer?: 'accept' | 'silence' | 'hang up' } = {}) {
  const received: { from: string; to: string[]; source: string }[] = [];
  const sockets = new Set<Socket>();
  const smtp = new SMTPServer({
    ...{ secure: true, ...identity, disableReverseLookup: true },
    onAuth({ username, password }, _session, answer) {
      const isKnown = username === user && password === smtpPassword;
      answer(isKnown ? null : new Error(`Wrong password ${password}`), { user });
    },
    async onData(stream, { envelope }, accept) {
      const source = await text(stream);
      const to = envelope.rcptTo.map(({ address }) => address);
      received.push({ from: envelope.mailFrom ? envelope.mailFrom.address : '', to, source });
      if (answer === 'accept') accept();
      if (answer === 'hang up') for (const socket of sockets) socket.destroy();
    },
    ...options,
  });
  smtp.on('error', () => {}); // clients that hang up
  smtp.server.on('connection', (socket: Socket) => sockets.add(socket));
  smtp.listen(0);
  onTestFinished(() => {
    smtp.close();
    for (const socket of sockets) socket.destroy();
  });
  const port = await listening(smtp.server);
  return {
    received,
    config: {
      ...{ host: 'localhost', port, security: options.secure === false ? 'starttls' : 'tls', ca: identity.cert },
      ...{ username: user, authentication: 'password' },
    } satisfies MailConfigurationSchema['smtp'],
  };
}
