import { readJson } from '../json.js';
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
      readonly kind: 'cache_warm' | 'compaction';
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
    if (isEntry(entry)) entries.push(entry);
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
