import type { Message, TextPart } from '../types.js';

/**
 * What providers refuse of a conversation, as their failures begin, and how a message looks without it; nothing when it
 * holds none. Every later request would be refused for it too, and the conversation would be lost.
 */
const KINDS: readonly { readonly refusal: RegExp; without(message: Message): Message | undefined }[] = [
  // Too large, damaged, or one too many.
  { refusal: /^4(13\b|(?!29)\d\d\b.*\bimage)/i, without: withoutPictures },
  // Made for another account: the user has changed the key.
  { refusal: /^400\b.*(signature|encrypted|thinking|reasoning)/i, without: withoutMarks },
];

/** The messages without what was refused further down. */
export function acceptableMessages(messages: readonly Message[]): readonly Message[] {
  return KINDS.reduce((accepted, { refusal, without }) => {
    const last = messages.findLastIndex(isRefusal(refusal));
    return accepted.map((message, index) => (index < last && without(message)) || message);
  }, messages);
}

/** Whether the newest message is a refusal that makes the next request a different one. */
export function canBeAccepted(messages: readonly Message[]): boolean {
  return KINDS.some(({ refusal, without }) => {
    const last = messages.findLastIndex(isRefusal(refusal));
    const before = messages.slice(0, last).findLastIndex(isRefusal(refusal));
    return last === messages.length - 1 && messages.slice(before + 1, last).some(without);
  });
}

const isRefusal = (refusal: RegExp) => (message: Message) =>
  message.role === 'assistant' && message.stopReason === 'error' && refusal.test(message.errorMessage ?? '');

function withoutPictures(message: Message): Message | undefined {
  const { role, content } = message;
  if (role === 'assistant' || typeof content === 'string') return undefined;
  if (!content.some((part) => part.type === 'image')) return undefined;
  const notice: TextPart = { type: 'text', text: '[a picture that the provider refused]' };
  return { ...message, content: content.map((part) => (part.type === 'image' ? notice : part)) };
}

function withoutMarks(message: Message): Message | undefined {
  if (message.role !== 'assistant') return undefined;
  if (!message.content.some((part) => part.type === 'thinking' || part.meta)) return undefined;
  const content = message.content.flatMap((part) => (part.type === 'thinking' ? [] : [{ ...part, meta: undefined }]));
  return { ...message, content };
}
