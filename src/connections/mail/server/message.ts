import type { MailInput, MailMessageSchema } from '../../../contracts/connections/mail.js';
import { jsonBytes } from '../../../contracts/request.js';
import { cutText } from '../../../kernel/text.js';
import { MailError } from '../mail-error.js';
import { type ImapServer, openMailbox, withImap } from './imap.js';
import { readHeaders } from './mail-source.js';
import { fetchAttachments, fetchTexts } from './message-texts.js';

const MAX_TEXT = 6_000;
const MAX_ATTACHMENTS = 10;
const MAX_BYTES = 7_500;
const TEXT_STEP = 500;

export const readMessage = (
  server: ImapServer,
  message: Omit<MailInput<'mail.message'>, 'id'>,
): Promise<MailMessageSchema> =>
  withImap(server, async (client) => {
    const { mailbox, uid, uidValidity } = message;
    const opened = await openMailbox(client, mailbox);
    if (String(opened.uidValidity) !== uidValidity) {
      throw new MailError('Mailbox identity changed. Search again before reading messages.');
    }
    const query = { bodyStructure: true, headers: ['subject', 'from'] };
    const found = (await client.fetchOne(uid, query, { uid: true })) || undefined;
    if (!found?.bodyStructure) throw new MailError('Message is no longer available.');

    const { subject = '', from } = await readHeaders(found.headers);
    const senders = (from?.value ?? []).map(({ address = '' }) => address).join(', ');
    const { text, isCut, isConverted } = await fetchTexts(client, uid, found.bodyStructure);
    const attachments = await fetchAttachments(client, uid, found.bodyStructure);
    return fitted({
      ...message,
      subject: cutText(subject, { units: 300 }),
      from: cutText(senders, { units: 320 }),
      text: cutText(text, { units: MAX_TEXT }),
      truncated: isCut || text.length > MAX_TEXT,
      htmlConverted: isConverted,
      attachments: attachments.slice(0, MAX_ATTACHMENTS).map(({ filename, mimeType }) => ({
        filename: cutText(filename, { units: 100 }),
        mimeType: cutText(mimeType, { units: 100 }),
      })),
      attachmentBodiesOmitted: attachments.length,
      attachmentMetadataTruncated: attachments.length > MAX_ATTACHMENTS,
      fetchedAt: new Date().toISOString(),
    });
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
