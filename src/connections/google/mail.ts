import { z } from 'zod';
import type { ConnectionReadSchema } from '../../contracts/connections/reads.js';
import { ConnectionReadError } from '../errors.js';
import { gmailAddress } from './addresses.js';
import { type Found, foundJson } from './found.js';
import type { GoogleRequests } from './google-requests.js';
import {
  contentOfMessage,
  type Message,
  MessageSchema,
  partsOfMessage,
  summaryOfMessage,
  textOfBytes,
} from './mail-message.js';

type Read<Action extends string> = Extract<ConnectionReadSchema, { action: Action }>;
type View = Read<'gmail.message'>['view'];

/** Messages that are asked for at a time. */
const AT_ONCE = 5;
/** The longest original. With what hangs on it, a message can be far larger. */
const MAX_ORIGINAL_BYTES = 2 ** 20;

const HitsSchema = z.object({
  messages: z.array(z.object({ id: z.string() })).default([]),
  nextPageToken: z.string().optional(),
});
const ThreadSchema = z.object({ id: z.string(), messages: z.array(MessageSchema).default([]) });
const OriginalSchema = z.object({ raw: z.string() });
const PartBodySchema = z.object({ data: z.string().default('') });

const formats = { summary: 'metadata', text: 'full', full: 'full' } as const satisfies Record<View, string>;

export async function searchMail(
  requests: GoogleRequests,
  { query, limit, pageToken }: Read<'gmail.search'>,
): Promise<Found> {
  const url = gmailAddress(['messages'], { q: query || undefined, maxResults: limit, pageToken });
  const { messages: hits, nextPageToken } = await requests.json(HitsSchema, url);
  const messages: ReturnType<typeof summaryOfMessage>[] = [];
  for (let first = 0; first < hits.length; first += AT_ONCE) {
    const some = hits.slice(first, first + AT_ONCE).map(({ id }) => summaryUnlessGone(requests, id));
    messages.push(...(await Promise.all(some)).flat());
  }
  return foundJson(url, { messages }, { nextPageToken });
}

/** A message may have been deleted since it was found. */
async function summaryUnlessGone(requests: GoogleRequests, id: string) {
  try {
    return [
      summaryOfMessage(await requests.json(MessageSchema, gmailAddress(['messages', id], { format: 'metadata' }))),
    ];
  } catch (error) {
    if (error instanceof ConnectionReadError && error.reason === 'not-found') return [];
    throw error;
  }
}

export async function readMessage(
  requests: GoogleRequests,
  { messageId, view }: Read<'gmail.message'>,
): Promise<Found> {
  const url = gmailAddress(['messages', messageId], { format: formats[view] });
  const message = await requests.json(MessageSchema, url);
  const told = await tell(requests, message, view);
  if (view !== 'full') return foundJson(url, told.value, { partial: told.partial });
  const original = await originalOf(requests, message, told.hasAttachments);
  return foundJson(url, { ...told.value, ...original }, { partial: told.partial || 'mimeOmitted' in original });
}

export async function readThread(requests: GoogleRequests, { threadId, view }: Read<'gmail.thread'>): Promise<Found> {
  const url = gmailAddress(['threads', threadId], { format: formats[view] });
  const { id, messages } = await requests.json(ThreadSchema, url);
  const told: Awaited<ReturnType<typeof tell>>[] = [];
  for (const message of messages) told.push(await tell(requests, message, view));
  const more = view === 'full' && { mimeOmitted: 'Read a single message for its original MIME.' };
  return foundJson(
    url,
    { id, messages: told.map(({ value }) => value), ...more },
    { partial: told.some(({ partial }) => partial) },
  );
}

async function tell(requests: GoogleRequests, message: Message, view: View) {
  const summary = summaryOfMessage(message);
  if (view === 'summary') return { value: { ...summary, bodyOmitted: true }, partial: false, hasAttachments: false };
  const fetched = new Map<string, Promise<Buffer>>();
  const fetchPart = (attachmentId: string) => {
    const part = fetched.get(attachmentId) ?? partOf(requests, message.id, attachmentId);
    fetched.set(attachmentId, part);
    return part;
  };
  const content = await contentOfMessage(message, fetchPart);
  const { payload } = message;
  const more = view === 'full' && { headers: payload?.headers, parts: await partsOfMessage(message, fetchPart) };
  return {
    value: { ...summary, ...content, ...more },
    partial: content.textTruncated,
    hasAttachments: content.attachments.length > 0,
  };
}

async function partOf(requests: GoogleRequests, messageId: string, attachmentId: string): Promise<Buffer> {
  const url = gmailAddress(['messages', messageId, 'attachments', attachmentId]);
  return Buffer.from((await requests.json(PartBodySchema, url)).data, 'base64url');
}

/** The message as it was sent, unless that would bring its attachments along. */
async function originalOf(requests: GoogleRequests, { id, sizeEstimate }: Message, hasAttachments: boolean) {
  if (hasAttachments) return { mimeOmitted: 'It holds attachments, which are not downloaded.' };
  if (sizeEstimate > MAX_ORIGINAL_BYTES) return { mimeOmitted: 'It is too large.' };
  const { raw } = await requests.json(OriginalSchema, gmailAddress(['messages', id], { format: 'raw' }));
  return { mime: textOfBytes(Buffer.from(raw, 'base64url')) };
}
