import type { ImapFlow, MessageStructureObject } from 'imapflow';
import { MailError } from '../mail-error.js';

export interface Attachment {
  readonly filename: string | undefined;
  readonly mimeType: string;
}

/** Of a message that is too large to be fetched whole: its text as a small message of its own, and what else there is. */
export async function fetchText(client: ImapFlow, uid: number, maxBytes: number) {
  const query = { bodyStructure: true, headers: ['subject', 'from'] };
  const found = (await client.fetchOne(uid, query, { uid: true })) || undefined;
  if (!found?.bodyStructure) throw new MailError('Message is no longer available.');
  const parts = leavesOf(found.bodyStructure);
  const texts = parts.filter((part) => /^text\/(plain|html)$/i.test(part.type) && !isAttached(part));
  const text = texts.find(({ type }) => /plain$/i.test(type)) ?? texts[0];
  const others = parts
    .filter((part) => !texts.includes(part))
    .map((part) => ({ filename: nameOf(part), mimeType: part.type }));
  const headers = found.headers?.toString('latin1').trimEnd() ?? '';
  if (!text) return { source: Buffer.from(`${headers}\r\n\r\n`, 'latin1'), others, isCut: false };

  const key = text.part ?? '1';
  const wanted = { bodyParts: [{ key, start: 0, maxLength: maxBytes }] };
  const { bodyParts } = (await client.fetchOne(uid, wanted, { uid: true })) || {};
  const body = bodyParts?.get(key) ?? Buffer.alloc(0);
  const charset = text.parameters?.charset;
  const own = [
    headers,
    `Content-Type: ${plain(text.type)}${charset ? `; charset="${plain(charset)}"` : ''}`,
    `Content-Transfer-Encoding: ${plain(text.encoding ?? '7bit')}`,
  ];
  const source = Buffer.concat([Buffer.from(`${own.join('\r\n')}\r\n\r\n`, 'latin1'), body]);
  return { source, others, isCut: (text.size ?? 0) > maxBytes };
}

/** A message within the message counts as one thing. */
const leavesOf = (part: MessageStructureObject): MessageStructureObject[] =>
  part.childNodes && !/^message\//i.test(part.type) ? part.childNodes.flatMap(leavesOf) : [part];

const nameOf = ({ dispositionParameters, parameters }: MessageStructureObject): string | undefined =>
  dispositionParameters?.filename ?? parameters?.name;

const isAttached = (part: MessageStructureObject): boolean =>
  part.disposition?.toLowerCase() === 'attachment' || nameOf(part) !== undefined;

/** What the server names goes into a header. */
const plain = (text: string): string => text.replace(/[^\w./+:-]/g, '');
