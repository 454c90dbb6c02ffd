import type { ChatMessage } from '../store/chat-message.js';

/** A message with the steps that led to it: what the agent said while it called tools, and the lines about their calls. */
export type GroupedMessage = ChatMessage & { readonly steps?: readonly ChatMessage[] };

/**
 * Folds the steps of an execution into the reply that follows them. The same messages always give the same objects, so
 * that only what has changed is drawn again.
 */
export function groupConversation(messages: readonly ChatMessage[]): readonly GroupedMessage[] {
  const grouped: GroupedMessage[] = [];
  let steps: ChatMessage[] = [];
  const close = (reply?: ChatMessage) => {
    grouped.push(fold(steps, reply));
    steps = [];
  };
  for (const message of messages) {
    if (steps[0] && !continues(steps[0], message)) close();
    if (isStep(message)) steps.push(message);
    else if (steps.length) close(message);
    else grouped.push(message);
  }
  if (steps.length) close();
  return grouped;
}

const isStep = ({ role, executionId, kind }: ChatMessage): boolean =>
  role === 'assistant' && executionId !== undefined && kind === 'process';

const continues = (first: ChatMessage, { role, executionId, kind }: ChatMessage): boolean =>
  role === 'assistant' &&
  executionId === first.executionId &&
  (kind === 'process' || kind === 'reply' || kind === 'pending');

/** By the last message of each. */
const known = new WeakMap<ChatMessage, GroupedMessage & { steps: readonly ChatMessage[] }>();
const knownSteps = new WeakMap<ChatMessage, readonly ChatMessage[]>();

function fold(collected: readonly ChatMessage[], reply?: ChatMessage): GroupedMessage {
  const [first, last] = [collected[0] as ChatMessage, collected.at(-1) as ChatMessage];
  const before = knownSteps.get(last);
  const steps = before && isSame(before, collected) ? before : collected;
  knownSteps.set(last, steps);
  const old = known.get(reply ?? last);
  if (old?.steps === steps) return old;

  const all = reply ? [...steps, reply] : steps;
  const message = {
    ...(reply ?? { ...last, text: '', thinking: undefined }),
    id: `process:${first.id}`,
    steps,
    outputs: all.flatMap(({ outputs = [] }) => outputs),
    previews: all.flatMap(({ previews = [] }) => previews),
  };
  known.set(reply ?? last, message);
  return message;
}

const isSame = (left: readonly ChatMessage[], right: readonly ChatMessage[]): boolean =>
  left.length === right.length && left.every((message, index) => message === right[index]);
