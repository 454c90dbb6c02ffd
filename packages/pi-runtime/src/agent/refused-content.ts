import type { Message, TextPart } from '../types.js';

interface Kind {
  readonly refusal: RegExp;
  /** How much of what is left a refusal costs, the oldest first. */
  readonly share: number;
  /** How a message looks without what is refused; nothing when it holds none. */
  without(message: Message, reason: string): Message | undefined;
}

/**
 * What providers refuse of a conversation, as their failures begin. Every later request would be refused for it too, and
 * the conversation would be lost.
 */
const KINDS: readonly Kind[] = [
  // Too large, damaged, or one too many: no provider says how many would do.
  {
    refusal: /^(413\b|4(?!29)\d\d\b.*\bimage|500\b.*image input is not supported)/i,
    share: 0.5,
    without: withoutPictures,
  },
  // Made for another account: the user has changed the key.
  { refusal: /^400\b.*(signature|encrypted|thinking|reasoning)/i, share: 1, without: withoutMarks },
];

/** The messages without what was refused further down. */
export const acceptableMessages = (messages: readonly Message[]): readonly Message[] =>
  KINDS.reduce((accepted, kind) => leaveOut(accepted, kind).messages, messages);

/** Whether the newest message is a refusal that makes the next request a different one. */
export const canBeAccepted = (messages: readonly Message[]): boolean =>
  KINDS.some((kind) => leaveOut(messages, kind).changedBy === messages.length - 1);

/**
 * Refusals cost what stands above the user's last message, and only when nothing is left there that message and what
 * follows: most often the question is about the newest. `changedBy` is the last refusal that made a difference.
 */
function leaveOut(messages: readonly Message[], { refusal, share, without }: Kind) {
  const accepted = [...messages];
  const strip = (from: number, to: number, reason: string): boolean => {
    const refused = accepted.slice(from, to).flatMap((message, index) => {
      const stripped = without(message, reason);
      return stripped ? [[from + index, stripped] as const] : [];
    });
    for (const [at, stripped] of refused.slice(0, Math.ceil(refused.length * share))) accepted[at] = stripped;
    return refused.length > 0;
  };
  let question = 0;
  let changedBy = -1;
  for (const [at, message] of messages.entries()) {
    if (message.role === 'user') question = at;
    if (message.role !== 'assistant' || message.stopReason !== 'error') continue;
    const { errorMessage: reason = '' } = message;
    if (refusal.test(reason) && (strip(0, question, reason) || strip(question, at, reason))) changedBy = at;
  }
  return { messages: accepted, changedBy };
}

/** The model can tell the user why it does not see them. */
function withoutPictures(message: Message, reason: string): Message | undefined {
  const { role, content } = message;
  if (role === 'assistant' || typeof content === 'string') return undefined;
  if (!content.some((part) => part.type === 'image')) return undefined;
  const notice: TextPart = { type: 'text', text: `[a picture that the provider refused: ${reason}]` };
  return { ...message, content: content.map((part) => (part.type === 'image' ? notice : part)) };
}

function withoutMarks(message: Message): Message | undefined {
  if (message.role !== 'assistant') return undefined;
  if (!message.content.some((part) => part.type === 'thinking' || part.meta)) return undefined;
  const content = message.content.flatMap((part) => (part.type === 'thinking' ? [] : [{ ...part, meta: undefined }]));
  return { ...message, content };
}
