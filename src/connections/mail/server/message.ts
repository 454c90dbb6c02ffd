import type { MailInput, MailMessageSchema } from '../../../contracts/connections/mail.js';
import { jsonBytes } from '../../../contracts/request.js';
import { cutText } from '../../../kernel/text.js';
import { MailError } from '../mail-error.js';
import { type ImapServer, openMailbox, withImap } from './imap.js';

const MAX_SOURCE_BYTES = 2 ** 18;
const MAX_TEXT = 6_000;
const MAX_ATTACHMENTS = 10;
const MAX_BYTES = 7_500;
const TEXT_STEP = 500;

export async function readMessage(
  server: ImapServer,
  message: Omit<MailInput<'mail.message'>, 'id'>,
): Promise<MailMessageSchema> {
  const source = await fetchSource(server, message);
  const { simpleParser } = await import('mailparser');
  const conversions = { skipHtmlToText: true, skipTextToHtml: true, keepCidLinks: true, checksumAlgo: false } as const;
  const { subject = '', from, text = '', html, attachments } = await simpleParser(source, conversions);

  const isConverted = !text.trim() && Boolean(html);
  const whole = isConverted ? withoutTags(String(html)) : text;
  const senders = (from?.value ?? []).map(({ address = '' }) => address).join(', ');
  return fitted({
    ...message,
    subject: cutText(subject, { units: 300 }),
    from: cutText(senders, { units: 320 }),
    text: cutText(whole, { units: MAX_TEXT }),
    truncated: whole.length > MAX_TEXT,
    htmlConverted: isConverted,
    attachments: attachments.slice(0, MAX_ATTACHMENTS).map(({ filename, contentType }) => ({
      filename: cutText(filename || '', { units: 100 }),
      mimeType: cutText(contentType, { units: 100 }),
    })),
    attachmentBodiesOmitted: attachments.length,
    attachmentMetadataTruncated: attachments.length > MAX_ATTACHMENTS,
    fetchedAt: new Date().toISOString(),
  });
}

const fetchSource = (server: ImapServer, { mailbox, uid, uidValidity }: Omit<MailInput<'mail.message'>, 'id'>) =>
  withImap(server, async (client) => {
    const opened = await openMailbox(client, mailbox);
    if (String(opened.uidValidity) !== uidValidity) {
      throw new MailError('Mailbox identity changed. Search again before reading messages.');
    }
    // One byte more than allowed shows what is too long, whatever size the server names.
    const query = { size: true, source: { start: 0, maxLength: MAX_SOURCE_BYTES + 1 } };
    const found = (await client.fetchOne(uid, query, { uid: true })) || undefined;
    if (!found?.source) throw new MailError('Message is no longer available.');
    if (Math.max(found.source.length, found.size ?? 0) > MAX_SOURCE_BYTES) {
      throw new MailError('Message exceeds the 256 KiB read limit. Its body and attachments were not read.');
    }
    return found.source;
  });

/** A pattern would look for the end of every "<" anew, which takes minutes for a mail of nothing else. */
function withoutTags(html: string): string {
  let text = '';
  let position = 0;
  for (;;) {
    const start = html.indexOf('<', position);
    const end = start < 0 ? -1 : html.indexOf('>', start);
    if (end < 0) return text + html.slice(position);
    text += `${html.slice(position, start)} `;
    position = end + 1;
  }
}

function fitted(message: MailMessageSchema): MailMessageSchema {
  const { text, attachments } = message;
  if (jsonBytes(message) <= MAX_BYTES || (!text && attachments.length === 0)) return message;
  return fitted(
    text
      ? { ...message, text: cutText(text, { units: Math.max(0, text.length - TEXT_STEP) }), truncated: true }
      : { ...message, attachments: attachments.slice(0, -1), attachmentMetadataTruncated: true },
  );
}
