import type { ConversationHistory } from '../transport/chat-transport.js';
import type { ChatMessage } from './chat-message.js';

/**
 * The saved conversation with what only the page knows of it: attachments, thoughts, replies that were cut off. A
 * message that did not change keeps its object.
 */
export function mergeMessages(
  shown: readonly ChatMessage[],
  { messages, hasEarlier }: Pick<ConversationHistory, 'messages' | 'hasEarlier'>,
): readonly ChatMessage[] {
  // What lies before the part that was read stays on the screen.
  const first = hasEarlier ? shown.findIndex(({ id }) => id === messages[0]?.id) : 0;
  const start = Math.max(0, first);
  const merged = [...shown.slice(0, start), ...addLocalFacts(messages, shown.slice(start))];
  const before = new Map(shown.map((message) => [message.id, message]));
  return merged.map((message) => {
    const old = before.get(message.id);
    return old && isSame(old, message) ? old : message;
  });
}

function addLocalFacts(saved: readonly ChatMessage[], shown: readonly ChatMessage[]): readonly ChatMessage[] {
  const merged = [...saved];
  let request = -1; // where the latest message of the user is that both have
  const insert = (message: ChatMessage, position: number) => {
    const neighbour = shown.slice(0, position).findLast(({ id }) => merged.some((other) => other.id === id));
    const index = 1 + (neighbour ? merged.findIndex(({ id }) => id === neighbour.id) : request);
    merged.splice(index, 0, message);
    if (message.role === 'user') request = index;
    else if (index <= request) request++;
  };
  for (const [position, message] of shown.entries()) {
    if (message.role === 'user') {
      const found = merged.findIndex((other, index) => index > request && isSameRequest(other, message));
      const { images, files } = message;
      if (found >= 0) {
        request = found;
        merged[found] = { ...(merged[found] as ChatMessage), ...(images && { images }), ...(files && { files }) };
      } else if (isUnheardOf(merged, message)) insert(message, position);
    } else if (message.thinking?.trim() || wasCutOff(message)) {
      const same = findReply(merged, message, shown);
      const { id, thinking, thinkingTruncated } = message;
      if (same) merged[merged.indexOf(same)] = { thinking, thinkingTruncated, ...same, id };
      else if (request >= 0 && !isReplaced(merged, message, shown)) insert(message, position);
    }
  }
  return merged;
}

/** Whether the execution of a message ended before anything of it could be saved. */
const isUnheardOf = (saved: readonly ChatMessage[], { executionId }: ChatMessage): boolean =>
  executionId !== undefined && saved.every((message) => message.executionId !== executionId);

const isSameRequest = ({ role, text }: ChatMessage, other: ChatMessage): boolean =>
  role === 'user' && text === other.text;

const wasCutOff = ({ executionStatus }: ChatMessage): boolean =>
  executionStatus === 'cancelled' || executionStatus === 'failed';

const repliesOf = (messages: readonly ChatMessage[], executionId: string | undefined): ChatMessage[] =>
  messages.filter((message) => message.role === 'assistant' && message.executionId === executionId);

/** A reply as it is saved. It has another id when the host has never named it, or when it was cut off. */
function findReply(
  saved: readonly ChatMessage[],
  { id, executionId }: ChatMessage,
  shown: readonly ChatMessage[],
): ChatMessage | undefined {
  const named = saved.find((message) => message.role === 'assistant' && message.id === id);
  if (named || !executionId) return named;
  const others = unknownReplies(saved, executionId, shown);
  return others.length === 1 ? others[0] : undefined;
}

const unknownReplies = (
  saved: readonly ChatMessage[],
  executionId: string | undefined,
  shown: readonly ChatMessage[],
) => repliesOf(saved, executionId).filter((reply) => shown.every((message) => message.id !== reply.id));

/** Whether the saved conversation tells the same in other messages. */
function isReplaced(saved: readonly ChatMessage[], message: ChatMessage, shown: readonly ChatMessage[]): boolean {
  const { kind, executionId } = message;
  if (!kind) return executionId !== undefined && repliesOf(saved, executionId).some((reply) => reply.kind);
  if (kind === 'partial') return false;
  // A whole answer is missing when the disk was full.
  return !wasCutOff(message) || unknownReplies(saved, executionId, shown).length > 0;
}

function isSame(left: ChatMessage, right: ChatMessage): boolean {
  const keys = new Set([...Object.keys(left), ...Object.keys(right)]) as Set<keyof ChatMessage>;
  return [...keys].every((key) => left[key] === right[key] || JSON.stringify(left[key]) === JSON.stringify(right[key]));
}
