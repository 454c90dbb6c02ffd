import type { ImapFlow, MessageStructureObject } from 'imapflow';
import { MailError } from '../mail-error.js';

export interface Attachment {
  readonly filename: string | undefined;
  readonly mimeType: string;
}

type Part = MessageStructureObject;

/** Whoever writes more pieces of text around pictures writes no mail. */
const MAX_TEXTS = 20;

/** Whether some of what a message says is a page and some is not, as a list adds its plain footer to pages. */
export function isMixed(structure: Part): boolean {
  const texts = textsOf(structure);
  return texts.some(isHtml) && !texts.every(isHtml);
}

/** Each text of a message as a small message of its own, and what else there is. */
export async function fetchTexts(client: ImapFlow, uid: number, maxBytes: number) {
  const query = { bodyStructure: true, headers: ['subject', 'from'] };
  const found = (await client.fetchOne(uid, query, { uid: true })) || undefined;
  if (!found?.bodyStructure) throw new MailError('Message is no longer available.');
  const parts = leavesOf(found.bodyStructure);
  const others = parts.filter((part) => !isText(part)).map((part) => ({ filename: nameOf(part), mimeType: part.type }));

  const words = await fetchBodies(client, uid, { parts: textsOf(found.bodyStructure), maxBytes });
  const pages = parts.filter((part) => isText(part) && isHtml(part));
  const { bodies, isCut } = words.bodies.every(isBlank)
    ? await fetchBodies(client, uid, { parts: pages, maxBytes })
    : words;
  const headers = found.headers?.toString('latin1').trimEnd() ?? '';
  const sources = bodies.map((body) => messageOf(headers, body));
  return { sources: sources.length > 0 ? sources : [Buffer.from(`${headers}\r\n\r\n`, 'latin1')], others, isCut };
}

interface Body {
  readonly part: Part;
  readonly bytes: Buffer;
}

async function fetchBodies(client: ImapFlow, uid: number, { parts, maxBytes }: { parts: Part[]; maxBytes: number }) {
  const wanted = parts.slice(0, MAX_TEXTS);
  if (wanted.length === 0) return { bodies: [], isCut: false };
  const maxLength = Math.floor(maxBytes / wanted.length);
  const bodyParts = wanted.map((part) => ({ key: keyOf(part), start: 0, maxLength }));
  const found = (await client.fetchOne(uid, { bodyParts }, { uid: true })) || undefined;
  return {
    bodies: wanted.map((part): Body => ({ part, bytes: found?.bodyParts?.get(keyOf(part)) ?? Buffer.alloc(0) })),
    isCut: wanted.length < parts.length || wanted.some(({ size = 0 }) => size > maxLength),
  };
}

/** A message that is one single part has no number for it. */
const keyOf = ({ part = '1' }: Part): string => part;

function messageOf(headers: string, { part, bytes }: Body): Buffer {
  const charset = part.parameters?.charset;
  const own = [
    ...(headers ? [headers] : []), // an empty line would end them
    `Content-Type: ${plain(part.type)}${charset ? `; charset="${plain(charset)}"` : ''}`,
    `Content-Transfer-Encoding: ${plain(part.encoding ?? '7bit')}`,
  ];
  return Buffer.concat([Buffer.from(`${own.join('\r\n')}\r\n\r\n`, 'latin1'), bytes]);
}

/** Mail programs put an empty text beside a page. */
function isBlank({ part: { encoding = '' }, bytes }: Body): boolean {
  const text = /base64/i.test(encoding) ? Buffer.from(bytes.toString('latin1'), 'base64') : bytes;
  return (
    text
      .toString('latin1')
      .replace(/=(?:20|(?:C2=)?A0|\r?\n)|\xc2(?=\xa0)/gi, '')
      .trim() === ''
  );
}

const isContainer = (part: Part): part is Part & { childNodes: Part[] } =>
  part.childNodes !== undefined && !/^message\//i.test(part.type);

/** A message within the message counts as one thing. */
const leavesOf = (part: Part): Part[] => (isContainer(part) ? part.childNodes.flatMap(leavesOf) : [part]);

/** Each text once: where the sender gives it in several forms, the plain one. */
function textsOf(part: Part): Part[] {
  if (!isContainer(part)) return isText(part) ? [part] : [];
  const forms = part.childNodes.map(textsOf);
  if (!/\/alternative$/i.test(part.type)) return forms.flat();
  return forms.find((form) => form.some((text) => !isHtml(text))) ?? forms.at(-1) ?? [];
}

const isText = (part: Part): boolean => /^text\/(plain|html)$/i.test(part.type) && !isAttached(part);
const isHtml = ({ type }: Part): boolean => /html$/i.test(type);

const nameOf = ({ dispositionParameters, parameters }: Part): string | undefined =>
  dispositionParameters?.filename ?? parameters?.name;

const isAttached = (part: Part): boolean =>
  part.disposition?.toLowerCase() === 'attachment' || nameOf(part) !== undefined;

/** What the server names goes into a header. */
const plain = (text: string): string => text.replace(/[^\w./+:-]/g, '');
