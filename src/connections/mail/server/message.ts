import type { MailInput, MailMessageSchema } from '../../../contracts/connections/mail.js';
import { jsonBytes } from '../../../contracts/request.js';
import { textOfHtml } from '../../../formats/html-text.js';
import { cutText } from '../../../kernel/text.js';
import { MailError } from '../mail-error.js';
import { type ImapServer, openMailbox, withImap } from './imap.js';
import { type Attachment, fetchTexts, isMixed } from './message-texts.js';

const MAX_SOURCE_BYTES = 2 ** 18;
const MAX_TEXT = 6_000;
const MAX_ATTACHMENTS = 10;
const MAX_BYTES = 7_500;
const TEXT_STEP = 500;

export async function readMessage(
  server: ImapServer,
  message: Omit<MailInput<'mail.message'>, 'id'>,
): Promise<MailMessageSchema> {
  const { sources, others, isCut } = await fetchMessage(server, message);
  const mails = await Promise.all(sources.map(parsed));
  const { subject = '', from } = mails[0] ?? {};
  const found = mails.flatMap((mail) => mail.attachments);
  const attachments = others ?? found.map(({ filename, contentType }) => ({ filename, mimeType: contentType }));

  const isPage = ({ text = '', html }: (typeof mails)[number]) => !text.trim() && Boolean(html);
  const whole = mails.map((mail) => (isPage(mail) ? textOfHtml(String(mail.html)) : (mail.text ?? ''))).join('\n');
  const senders = (from?.value ?? []).map(({ address = '' }) => address).join(', ');
  return fitted({
    ...message,
    subject: cutText(subject, { units: 300 }),
    from: cutText(senders, { units: 320 }),
    text: cutText(whole, { units: MAX_TEXT }),
    truncated: isCut || whole.length > MAX_TEXT,
    htmlConverted: mails.some(isPage),
    attachments: attachments.slice(0, MAX_ATTACHMENTS).map(({ filename, mimeType }) => ({
      filename: cutText(filename || '', { units: 100 }),
      mimeType: cutText(mimeType, { units: 100 }),
    })),
    attachmentBodiesOmitted: attachments.length,
    attachmentMetadataTruncated: attachments.length > MAX_ATTACHMENTS,
    fetchedAt: new Date().toISOString(),
  });
}

/** Old programs don't say in which characters they write: what is no UTF-8 is in those of Western Windows then. */
async function parsed(source: Buffer) {
  const { simpleParser } = await import('mailparser');
  const conversions = { skipHtmlToText: true, skipTextToHtml: true, keepCidLinks: true, checksumAlgo: false } as const;
  const mail = await simpleParser(source, conversions);
  const isUnreadable = `${mail.text}${mail.html}`.includes('\ufffd');
  return isUnreadable ? simpleParser(source, { ...conversions, defaultTextCharset: 'windows-1252' }) : mail;
}

interface Fetched {
  /** The whole message, or each of its texts. */
  readonly sources: readonly Buffer[];
  /** What is not in the sources, if they are not the whole message. */
  readonly others?: readonly Attachment[];
  readonly isCut?: boolean;
}

const fetchMessage = (
  server: ImapServer,
  { mailbox, uid, uidValidity }: Omit<MailInput<'mail.message'>, 'id'>,
): Promise<Fetched> =>
  withImap(server, async (client) => {
    const opened = await openMailbox(client, mailbox);
    if (String(opened.uidValidity) !== uidValidity) {
      throw new MailError('Mailbox identity changed. Search again before reading messages.');
    }
    // One byte more than allowed shows what is too long, whatever size the server names.
    const query = { size: true, bodyStructure: true, source: { start: 0, maxLength: MAX_SOURCE_BYTES + 1 } };
    const found = (await client.fetchOne(uid, query, { uid: true })) || undefined;
    if (!found?.source) throw new MailError('Message is no longer available.');
    const isWhole = Math.max(found.source.length, found.size ?? 0) <= MAX_SOURCE_BYTES;
    const isTold = isWhole && !(found.bodyStructure && isMixed(found.bodyStructure));
    return isTold ? { sources: [found.source] } : fetchTexts(client, uid, MAX_SOURCE_BYTES);
  });

function fitted(message: MailMessageSchema): MailMessageSchema {
  const { text, attachments } = message;
  if (jsonBytes(message) <= MAX_BYTES || (!text && attachments.length === 0)) return message;
  return fitted(
    text
      ? { ...message, text: cutText(text, { units: Math.max(0, text.length - TEXT_STEP) }), truncated: true }
      : { ...message, attachments: attachments.slice(0, -1), attachmentMetadataTruncated: true },
  );
}
