import type { AssistantMessage, Message } from '@ulmira/pi-runtime';
import type { ConversationMessageSchema } from '../contracts/agents/conversation-message.js';
import { sha256 } from '../kernel/json.js';
import { cutText } from '../kernel/text.js';

/** The note in front of a message in the conversation file: whose message it is, and what people see of it. */
export const CONVERSATION_ATTRIBUTION = 'application.conversation-message.v1';
/** The note in front of a prompt: what the user wrote of all that the model was sent. */
export const USER_PROMPT_ATTRIBUTION = 'ruravo.user-prompt.v1';

const MAX_MESSAGE_CHARS = 64_000;

export const promptHash = (text: string): string => sha256(text);

/** Binds a note to its message. The content must be the same as the file gives it back, down to the order of the keys. */
export const contentHash = (content: Message['content']): string => promptHash(JSON.stringify(content));

export const messageText = ({ content }: Pick<Message, 'content'>): string =>
  typeof content === 'string'
    ? content
    : content.flatMap((part) => (part.type === 'text' ? [part.text] : [])).join('\n');

export const clipConversationText = (text: string, limit = MAX_MESSAGE_CHARS): string =>
  cutText(text, { units: limit });

export function classifyAssistant({
  stopReason,
  content,
}: Pick<AssistantMessage, 'stopReason' | 'content'>): NonNullable<ConversationMessageSchema['kind']> {
  if (stopReason === 'error' || stopReason === 'aborted' || stopReason === 'length') return 'partial';
  if (stopReason === 'toolUse' || content.some((part) => part.type === 'toolCall')) return 'process';
  return stopReason === 'stop' ? 'reply' : 'unknown';
}
