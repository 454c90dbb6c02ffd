import { createHash } from 'node:crypto';
import type { AssistantMessage, Message } from '@ulmira/pi-runtime';
import { parseSessionEntries, type SessionEntry } from '@ulmira/pi-runtime/session';
import { contentHash, messageText } from '../../formats/conversation-message.js';
import { fileLines } from '../../kernel/regular-file.js';
import { explainRefusedSession } from './session-files.js';

export interface ConversationFile {
  /** Without what only models need, which is most of a conversation. */
  readonly entries: readonly SessionEntry[];
  /** Gives the `contentHash` of a message as the file has it. */
  readonly hashOf: (message: Message) => string | undefined;
  /** Another one for every other content. What requests have cost is no content. */
  readonly digest: string;
  /** Some lines are no JSON any more, or too long to be read. */
  readonly damaged: boolean;
}

/** A longer one would hold everybody else up. Nothing that the application writes comes near it. */
const MAX_LINE_BYTES = 2 ** 24;

/** Reads a conversation of any length, a piece at a time. Undefined when there is none. */
export async function readConversation(path: string): Promise<ConversationFile | undefined> {
  const digest = createHash('sha256');
  const entries: SessionEntry[] = [];
  const hashes = new WeakMap<Message, string>();
  let damaged = false;
  let isThere = false;
  try {
    for await (const line of fileLines(path, MAX_LINE_BYTES)) {
      isThere = true;
      const [entry] = parseSessionEntries(line);
      if (entry?.type !== 'usage') digest.update(line).update('\n');
      if (!entry) damaged ||= !isJson(line.toString('utf8'));
      else if (entry.type === 'message') {
        const message = shownPart(entry.message);
        hashes.set(message, contentHash(entry.message.content));
        entries.push({ ...entry, message });
      } else if (entry.type !== 'session') entries.push(entry);
    }
  } catch (error) {
    explainRefusedSession(error);
  }
  if (!isThere) return undefined;
  return { entries, hashOf: (message) => hashes.get(message), digest: digest.digest('hex'), damaged };
}

/** What people see of a message. */
function shownPart(message: Message): Message {
  if (message.role === 'toolResult') return { ...message, content: [] };
  if (message.role === 'user') return { ...message, content: messageText(message) };
  return { ...message, content: message.content.map(spoken) };
}

function spoken(part: AssistantMessage['content'][number]): AssistantMessage['content'][number] {
  if (part.type === 'text') return { type: 'text', text: part.text };
  if (part.type === 'thinking') return { type: 'thinking', thinking: part.thinking };
  return { type: 'toolCall', id: part.id, name: part.name, arguments: {} };
}

function isJson(line: string): boolean {
  if (line.trim() === '') return true;
  try {
    JSON.parse(line);
    return true;
  } catch {
    return false;
  }
}

/** Whether anything was said in a conversation. Damaged lines count. */
export async function holdsMessages(path: string): Promise<boolean> {
  try {
    for await (const line of fileLines(path, MAX_LINE_BYTES)) {
      if (/"type"\s*:\s*"message"/.test(line.toString('latin1'))) return true;
    }
    return false;
  } catch (error) {
    return explainRefusedSession(error);
  }
}
