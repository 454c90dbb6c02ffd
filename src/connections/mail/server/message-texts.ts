import type { ImapFlow, MessageStructureObject } from 'imapflow';
import { isHtml, isReadable, leavesOf, type MailPart, textsOf } from '../mail-parts.js';
import { readHeaders, readText } from './mail-source.js';

/** The limit for all texts of a message together. */
const MAX_BYTES = 2 ** 18;
/** Whoever writes more pieces of text around pictures writes no mail. */
const MAX_TEXTS = 20;

interface Part extends MailPart<Part> {
  readonly structure: MessageStructureObject;
}

const partOf = (structure: MessageStructureObject): Part => ({
  mimeType: structure.type,
  parts: structure.childNodes?.map(partOf),
  structure,
});

/** Where the borders between the parts are not those that were announced, the server finds nothing: all is one text then. */
function messageOf(structure: MessageStructureObject): Part {
  const message = partOf(structure);
  const isLost = message.parts && leavesOf(message).every((part) => !part.structure.size);
  return isLost ? partOf({ type: 'text/plain', part: 'TEXT' }) : message;
}

const isText = (part: Part): boolean => isReadable(part) && /^(?:inline)?$/i.test(part.structure.disposition ?? '');

/** Asks for the texts of a message alone, however large the rest is. */
export async function fetchTexts(client: ImapFlow, uid: number, structure: MessageStructureObject) {
  const known = new Map<Part, { readonly text: string; readonly isCut: boolean }>();
  let room = MAX_BYTES;
  const read = async (part: Part): Promise<string> => {
    const text = known.get(part)?.text;
    if (text !== undefined) return text;
    const isWanted = room > 0 && known.size < MAX_TEXTS;
    const bytes = isWanted ? await fetchPart(client, uid, keyOf(part), room + 1) : Buffer.alloc(0);
    const isCut = !isWanted || bytes.length > room;
    const beginning = await readText(part.structure, bytes);
    known.set(part, { text: isCut && !beginning.trim() ? '…' : beginning, isCut });
    room -= bytes.length;
    return read(part);
  };
  const parts = await textsOf(messageOf(structure), { isText, read });
  const texts = parts.flatMap((part) => known.get(part) ?? []);
  return {
    text: texts.map(({ text }) => text).join('\n'),
    isCut: texts.some(({ isCut }) => isCut),
    isConverted: parts.some(isHtml),
  };
}

/** What there is besides texts. */
export async function fetchAttachments(client: ImapFlow, uid: number, structure: MessageStructureObject) {
  const attachments: { readonly filename: string; readonly mimeType: string }[] = [];
  for (const part of leavesOf(messageOf(structure)).filter((part) => !isText(part))) {
    const { parameters, dispositionParameters, envelope } = part.structure;
    const filename = dispositionParameters?.filename ?? parameters?.name ?? envelope?.subject ?? '';
    const isLost = filename.includes('\ufffd') && attachments.length < MAX_TEXTS; // the client reads UTF-8 alone
    attachments.push({
      filename: isLost ? await fetchName(client, uid, part) : filename,
      mimeType: part.mimeType,
    });
  }
  return attachments;
}

async function fetchName(client: ImapFlow, uid: number, { structure }: Part): Promise<string> {
  const headers = await fetchPart(client, uid, structure.part ? `${structure.part}.MIME` : 'HEADER');
  return (await readHeaders(headers)).attachments[0]?.filename ?? '';
}

/** A message that is one single part has no number for it. */
const keyOf = ({ structure: { part = '1' } }: Part): string => part;

async function fetchPart(client: ImapFlow, uid: number, key: string, maxLength = MAX_BYTES): Promise<Buffer> {
  const found = (await client.fetchOne(uid, { bodyParts: [{ key, start: 0, maxLength }] }, { uid: true })) || undefined;
  return found?.bodyParts?.get(key.toLowerCase()) ?? Buffer.alloc(0);
}
