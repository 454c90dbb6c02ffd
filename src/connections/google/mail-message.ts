import { isUtf8 } from 'node:buffer';
import { z } from 'zod';
import { programFile } from '../../kernel/program-file.js';
import { cutText } from '../../kernel/text.js';
import { threadOf } from '../../kernel/threads/thread.js';
import { isHtml, isReadable, leavesOf, textsOf } from '../mail/mail-parts.js';
import type { work } from './mail-text.thread.js';

/** The longest text of one message, as it is told. */
const MAX_TEXT = 50_000;
const inThread = threadOf<typeof work>(programFile('mail-text.thread.js', import.meta.url), {
  timeoutMs: 20_000,
  memoryMb: 500,
});

const text = z.string().optional();
const HeaderSchema = z.object({ name: z.string(), value: z.string() });

const PartSchema = z.object({
  mimeType: z.string().default(''),
  filename: text,
  headers: z.array(HeaderSchema).default([]),
  body: z.object({ size: z.number().default(0), data: text, attachmentId: text }).optional(),
  get parts() {
    return z.array(PartSchema).optional();
  },
});
type Part = z.output<typeof PartSchema>;

export const MessageSchema = z.object({
  id: z.string(),
  threadId: text,
  snippet: text,
  internalDate: text,
  labelIds: z.array(z.string()).optional(),
  sizeEstimate: z.number().default(0),
  payload: PartSchema.optional(),
});
export type Message = z.output<typeof MessageSchema>;

/** What is seen of a message in a list. */
export function summaryOfMessage({ id, threadId, labelIds, snippet, internalDate, payload }: Message) {
  const header = (wanted: string) => payload?.headers.find(({ name }) => name.toLowerCase() === wanted)?.value;
  return {
    id,
    threadId,
    labels: labelIds,
    date: internalDate === undefined ? header('date') : new Date(Number(internalDate)).toISOString(),
    from: header('from'),
    to: header('to'),
    cc: header('cc'),
    subject: header('subject'),
    snippet: snippet?.replace(/&(?:#(\d{1,5})|(amp|lt|gt|quot));/g, characterOf),
  };
}

/** Google writes snippets as they would stand in the source of a page. */
const characterOf = (_: string, code: string | undefined, name = ''): string =>
  code === undefined ? ({ amp: '&', lt: '<', gt: '>', quot: '"' }[name] ?? '') : String.fromCodePoint(Number(code));

/** Fetches the bytes of a part that did not come with its message. */
export type FetchPart = (attachmentId: string) => Promise<Buffer>;

/** What a message says, and what hangs on it. */
export async function contentOfMessage({ payload }: Message, fetchPart: FetchPart) {
  const known = new Map<Part, MailText>();
  const read = async (part: Part) => {
    const found = known.get(part) ?? (await readable(part, fetchPart));
    known.set(part, found);
    return found.text;
  };
  const texts = (payload ? await textsOf(payload, { isText, read }) : []).flatMap((part) => known.get(part) ?? []);
  const whole = texts.map(({ text }) => text).join('\n\n');
  const others = payload ? leavesOf(payload).filter((part) => !isText(part)) : [];
  return {
    text: cutText(whole, { units: MAX_TEXT }),
    textTruncated: whole.length > MAX_TEXT || texts.some(({ isCut }) => isCut),
    attachments: others.map(({ filename, mimeType, body }) => {
      return { filename, mimeType, bytes: body?.size ?? 0, downloaded: false };
    }),
  };
}

interface MailText {
  readonly text: string;
  readonly isCut: boolean;
}

/** What people read of a part. */
async function readable(part: Part, fetchPart: FetchPart): Promise<MailText> {
  const text = await textOfPart(part, fetchPart);
  return isHtml(part) ? inThread('readable', [text]) : { text, isCut: false };
}

/** All that the sender has written, each text in each of its forms. */
export async function partsOfMessage({ payload }: Message, fetchPart: FetchPart) {
  const texts = (payload ? leavesOf(payload) : []).filter(isText);
  return Promise.all(
    texts.map(async (part) => {
      const whole = await textOfPart(part, fetchPart);
      const text = cutText(whole, { units: MAX_TEXT });
      return { mimeType: part.mimeType, headers: part.headers, text, textTruncated: text !== whole };
    }),
  );
}

const isText = (part: Part): boolean => !part.filename && isReadable(part);

async function textOfPart({ body, headers }: Part, fetchPart: FetchPart): Promise<string> {
  const { data = '', attachmentId } = body ?? {};
  const bytes = attachmentId === undefined ? Buffer.from(data, 'base64url') : await fetchPart(attachmentId);
  const type = headers.find(({ name }) => name.toLowerCase() === 'content-type')?.value ?? '';
  return textOfBytes(bytes, /charset="?([\w-]+)/i.exec(type)?.[1]);
}

/** Old programs don't say in which characters they write. */
export function textOfBytes(bytes: Buffer, charset = 'windows-1252'): string {
  if (isUtf8(bytes)) return bytes.toString();
  try {
    return new TextDecoder(charset).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}
