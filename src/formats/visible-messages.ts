import type { Message } from '@ulmira/pi-runtime';
import { buildSessionProjection, pictureFile, type SessionEntry } from '@ulmira/pi-runtime/session';
import type { ConversationMessageSchema } from '../contracts/agents/conversation-message.js';
import type { TranscriptPieceSchema } from '../contracts/agents/sessions.js';
import {
  CONVERSATION_ATTRIBUTION,
  classifyAssistant,
  contentHash,
  messageText,
  promptHash,
  USER_PROMPT_ATTRIBUTION,
} from './conversation-message.js';

/** A message as people see it: the user's own words, an answer, or one line about a finished tool call. */
export interface VisibleMessage {
  readonly role: 'user' | 'assistant';
  readonly content: Message['content'];
  /** The id under which the window was told of the message; without a note of that, the id of its entry. */
  readonly sourceId: string;
  readonly kind?: ConversationMessageSchema['kind'];
  readonly executionId?: string;
  /** What the user added to the message. Pictures lie beside the conversation under their SHA-256. */
  readonly attachments?: readonly Attachment[];
  /** Whether this is the line about a tool call. */
  readonly activity: boolean;
}

type Attachment = NonNullable<TranscriptPieceSchema['attachments']>[number];

/** What a file says beside its messages. It can come from another version or another program. */
type Note = Readonly<Record<string, unknown>>;

/**
 * What the user saw of a conversation, given the entries of its file without the header. `legacyPrompt` is asked about
 * prompts without a note: it gives the user's part of such a text, or nothing. `hashOf` is for entries of which only a
 * part was kept: it gives the `contentHash` of the whole message.
 */
export function visibleMessages(
  entries: readonly SessionEntry[],
  legacyPrompt?: (modelText: string) => string | undefined,
  hashOf: (message: Message) => string | undefined = ({ content }) => contentHash(content),
): VisibleMessage[] {
  const byId = new Map(entries.map((entry) => [entry.id, entry]));
  const visible: VisibleMessage[] = [];
  const failed = new Set<VisibleMessage>();
  for (const { entry, messages } of buildSessionProjection(entries)) {
    const note = noteOf(byId.get(entry.parentId ?? ''), CONVERSATION_ATTRIBUTION);
    for (const message of messages) {
      const { role, content } = message;
      const binding = note && bindingOf(note, role, hashOf(message));
      const shown = { content, sourceId: entry.id, activity: false, ...binding };
      if (role === 'toolResult') {
        const label = binding && textIn(note?.displayText);
        if (!label?.trim()) continue;
        const line = [{ type: 'text' as const, text: label }];
        visible.push({ ...shown, role: 'assistant', content: line, kind: 'process', activity: true });
      } else if (role === 'assistant') {
        if (!binding && isSilent(message)) continue;
        const executionId = note ? binding?.executionId : visible.at(-1)?.executionId;
        const kind = note && !binding ? 'unknown' : classifyAssistant(message);
        const answer = { ...shown, role, kind, executionId };
        visible.push(answer);
        if (message.stopReason === 'error') failed.add(answer);
      } else if (note) {
        const typed = binding && textIn(note.visiblePrompt);
        const attachments = attachmentsOf(message, textsIn(binding && note.attachments));
        const said = { ...shown, role, content: typed ?? content, ...(!binding && { kind: 'unknown' as const }) };
        visible.push({ ...said, ...(attachments.length > 0 && { attachments }) });
      } else {
        const text = messageText(message);
        const prompt = promptNoteOf(entry, byId, text);
        const typed = textIn(prompt?.visiblePrompt) ?? legacyPrompt?.(text);
        visible.push({ ...shown, role, content: typed ?? content, executionId: textIn(prompt?.executionId) });
      }
    }
  }
  return withoutRepeated(visible, failed);
}

/** Older conversations keep each attempt that failed, also when another answer of the same execution follows. */
function withoutRepeated(visible: readonly VisibleMessage[], failed: ReadonlySet<VisibleMessage>): VisibleMessage[] {
  if (failed.size === 0) return [...visible];
  const last = new Map<string | undefined, VisibleMessage>();
  for (const message of visible) if (message.role === 'assistant') last.set(message.executionId, message);
  return visible.filter(
    (message) => !failed.has(message) || message.executionId === undefined || last.get(message.executionId) === message,
  );
}

function noteOf(entry: SessionEntry | undefined, type: string): Note | undefined {
  if (entry?.type !== 'custom' || entry.customType !== type) return undefined;
  return typeof entry.data === 'object' && entry.data !== null ? (entry.data as Note) : undefined;
}

const textIn = (value: unknown): string | undefined => (typeof value === 'string' ? value : undefined);
const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((text) => typeof text === 'string') : [];

/** The names begin with those of the pictures. Older notes have none. */
function attachmentsOf({ content }: Message, names: readonly string[]): Attachment[] {
  const parts = typeof content === 'string' ? [] : content;
  const pictures = parts.flatMap((part) => (part.type === 'image' ? (pictureFile(part) ?? []) : []));
  return Array.from({ length: Math.max(names.length, pictures.length) }, (_, index) => ({
    name: names[index] ?? '',
    ...(pictures[index] && { sha256: pictures[index] }),
  }));
}

/** Nothing when the note was written for another message than the one that follows it. */
function bindingOf(note: Note, role: Message['role'], hash: string | undefined) {
  const { id, executionId } = note;
  if (typeof id !== 'string' || typeof executionId !== 'string' || note.role !== role) return undefined;
  return note.contentHash === hash ? { sourceId: id, executionId } : undefined;
}

const isSilent = ({ content }: Message): boolean =>
  typeof content !== 'string' &&
  !content.some(
    (part) => (part.type === 'text' && part.text.trim()) || (part.type === 'thinking' && part.thinking.trim()),
  );

/** Looks back from a prompt to the message before it. Only the nearest note counts, and only for this very text. */
function promptNoteOf(
  prompt: SessionEntry,
  byId: ReadonlyMap<string, SessionEntry>,
  modelText: string,
): Note | undefined {
  const seen = new Set<string>();
  for (let { parentId } = prompt; parentId !== null && !seen.has(parentId); ) {
    seen.add(parentId);
    const entry = byId.get(parentId);
    if (!entry || entry.type === 'message') return undefined;
    const note = noteOf(entry, USER_PROMPT_ATTRIBUTION);
    const isOfText = textIn(note?.visiblePrompt) !== undefined && note?.modelPromptHash === promptHash(modelText);
    if (note) return isOfText ? note : undefined;
    ({ parentId } = entry);
  }
  return undefined;
}
