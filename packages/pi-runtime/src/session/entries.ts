import { isRecord, readJson } from '../json.js';
import { readUsage } from '../providers/usage.js';
import type { Message, Usage } from '../types.js';

/** First line of every conversation file. */
export interface SessionHeader {
  readonly type: 'session';
  readonly id: string;
  readonly timestamp: string;
}

/** What a line after the first can hold. */
export type EntryContent =
  | { readonly type: 'message'; readonly message: Message }
  /** Kept for whoever uses this package; a model never sees it. */
  | { readonly type: 'custom'; readonly customType: string; readonly data: unknown }
  /** Spent on a request that gave no message. */
  | {
      readonly type: 'usage';
      readonly kind: 'cache_warm' | 'compaction' | 'failed_answer';
      readonly provider: string;
      readonly model: string;
      readonly usage: Usage;
    }
  /** The model reads `summary` in place of everything before `firstKeptId`; null keeps nothing. */
  | { readonly type: 'compaction'; readonly summary: string; readonly firstKeptId: string | null };

export type SessionEntry = EntryContent & {
  readonly id: string;
  readonly parentId: string | null;
  readonly timestamp: string;
};

export type MessageEntry = Extract<SessionEntry, { type: 'message' }>;

const LINE_FEED = 10;

/** Turns a conversation file into its lines. What is not a line of a conversation is passed over. */
export function parseSessionEntries(file: string | Buffer): (SessionHeader | SessionEntry)[] {
  // To decode one line after the other takes half the time of decoding them all at once.
  const bytes = typeof file === 'string' ? Buffer.from(file) : file;
  const entries: (SessionHeader | SessionEntry)[] = [];
  for (let start = 0, end = 0; start < bytes.length; start = end + 1) {
    end = bytes.indexOf(LINE_FEED, start);
    if (end < 0) end = bytes.length;
    const entry = readJson(bytes.toString('utf8', start, end));
    if (isEntry(entry)) entries.push(completed(entry));
  }
  return entries;
}

function isEntry(value: unknown): value is SessionHeader | SessionEntry {
  const { id, type, message } = (value ?? {}) as Partial<MessageEntry>;
  return typeof id === 'string' && typeof type === 'string' && (type !== 'message' || isMessage(message));
}

function isMessage(value: unknown): boolean {
  const { role, content } = (value ?? {}) as Partial<Message>;
  return typeof role === 'string' && (typeof content === 'string' || Array.isArray(content));
}

/** Somebody may have edited the file: what is missing in a message, or has no form, must not stop the conversation. */
function completed<Entry extends SessionHeader | SessionEntry>(entry: Entry): Entry {
  if (entry.type !== 'message') return entry;
  const { message } = entry;
  const { role, content } = message;
  if (role === 'user' && typeof content === 'string') return entry;
  const parts = typeof content === 'string' ? [{ type: 'text' as const, text: content }] : content;
  const isWhole = parts === content && content.every(isPart);
  if (isWhole && (role !== 'assistant' || typeof message.usage?.totalTokens === 'number')) return entry;
  const usage = role === 'assistant' && { usage: message.usage?.totalTokens ? message.usage : readUsage() };
  return { ...entry, message: { ...message, content: parts.filter(isPart), ...usage } };
}

/** The fields that each kind of part cannot be without, and what they are. */
const FIELDS: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  text: { text: 'string' },
  thinking: { thinking: 'string' },
  image: { data: 'string', mimeType: 'string' },
  toolCall: { id: 'string', name: 'string', arguments: 'object' },
};

function isPart(part: unknown): boolean {
  const fields = isRecord(part) ? FIELDS[String(part.type)] : undefined;
  return (
    isRecord(part) &&
    fields !== undefined &&
    Object.entries(fields).every(([name, type]) => part[name] !== null && typeof part[name] === type)
  );
}
