import { createHash } from 'node:crypto';
import type { AssistantMessage, Message, UserMessage } from '@ulmira/pi-runtime';
import { parseSessionEntries, pictureFile, type SessionEntry } from '@ulmira/pi-runtime/session';
import { contentHash, messageText } from '../../formats/conversation-message.js';
import { fileLines, filePieces } from '../../kernel/regular-file.js';
import { explainRefusedSession } from './session-files.js';

/** A longer line would hold everybody else up. Nothing that the application writes comes near it. */
const MAX_LINE_BYTES = 2 ** 24;
const LINE_FEED = Buffer.from('\n');

/** A conversation of any length, as far as it has been read. */
export class ConversationFile {
  /** The lines without what only models need, which is most of a conversation. */
  readonly entries: SessionEntry[] = [];
  /** Some lines are no JSON any more, or too long to be read. */
  damaged = false;
  bytes = 0;
  readonly #hashes = new WeakMap<Message, string>();
  readonly #content = createHash('sha256');
  readonly #all = createHash('sha256');

  /** Differs for every other content. What requests have cost is no content. */
  get digest(): string {
    return this.#content.copy().digest('hex');
  }

  /** The `contentHash` of a message as the file has it. */
  readonly hashOf = (message: Message): string | undefined => this.#hashes.get(message);

  add(line: Buffer): void {
    this.bytes += line.length + 1;
    this.#all.update(line).update(LINE_FEED);
    const [entry] = parseSessionEntries(line);
    if (entry?.type !== 'usage') this.#content.update(line).update(LINE_FEED);
    if (!entry) this.damaged ||= !isJson(line.toString('utf8'));
    else if (entry.type === 'message') {
      const message = shownPart(entry.message);
      this.#hashes.set(message, contentHash(entry.message.content));
      this.entries.push({ ...entry, message });
    } else if (entry.type !== 'session') this.entries.push(entry);
  }

  /** Whether the file still begins with all that was read of it. */
  async isBeginningOf(path: string): Promise<boolean> {
    const beginning = createHash('sha256');
    for await (const piece of filePieces(path, 0, this.bytes)) beginning.update(piece);
    return beginning.digest('hex') === this.#all.copy().digest('hex');
  }
}

/**
 * Reads a conversation, a piece at a time. Undefined when there is none. Conversations grow at their end: what was read
 * `earlier` takes in what has come since, where it still holds.
 */
export async function readConversation(
  path: string,
  earlier?: ConversationFile,
): Promise<ConversationFile | undefined> {
  try {
    const file = (await earlier?.isBeginningOf(path)) && earlier ? earlier : new ConversationFile();
    for await (const line of fileLines(path, MAX_LINE_BYTES, file.bytes)) file.add(line);
    return file.bytes > 0 ? file : undefined;
  } catch (error) {
    return explainRefusedSession(error);
  }
}

/** What people see of a message. */
function shownPart(message: Message): Message {
  if (message.role === 'toolResult') return { ...message, content: [] };
  if (message.role === 'user') return { ...message, content: saidPart(message) };
  return { ...message, content: message.content.map(spoken) };
}

/** Pictures lie beside the conversation. Only old files hold some themselves. */
function saidPart(message: UserMessage): UserMessage['content'] {
  const text = messageText(message);
  if (typeof message.content === 'string') return text;
  const pictures = message.content.filter((part) => part.type === 'image' && pictureFile(part) !== undefined);
  return pictures.length > 0 ? [{ type: 'text', text }, ...pictures] : text;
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
