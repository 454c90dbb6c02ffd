import type { ChatEvent } from '../transport/chat-event.js';
import type { ChatMessage } from './chat-message.js';
import type { ChatState } from './chat-state.js';
import { noThinking } from './thinking.js';
import { emptyReply, type Live } from './turn.js';

/** Changes the reply and shows it. */
export function write({ chat, turn }: Live, change: Partial<ChatMessage>): Live {
  const reply = { ...turn.reply, ...change };
  const index = chat.messages.findLastIndex(({ id }) => id === reply.id);
  const messages = index < 0 ? [...chat.messages, reply] : chat.messages.with(index, reply);
  return { chat: { ...chat, messages }, turn: { ...turn, reply } };
}

/** What the host says of a message, which may be a new one. */
export function speak(live: Live, message: ChatMessage): Live {
  const { chat, turn } = live;
  if (message.id === turn.reply.id) return write(live, message);
  if (!holds(chat, message.id)) return write(nextReply(live, message), {});
  const messages = chat.messages.map((shown) => (shown.id === message.id ? { ...shown, ...message } : shown));
  return { turn, chat: { ...chat, messages } };
}

/** The reply to which streamed words belong; undefined when they belong to a message that is finished. */
export function replyWith(live: Live, id: string | undefined): Live | undefined {
  const { chat, turn } = live;
  if (id === undefined || id === turn.reply.id) return live;
  if (holds(chat, id)) return undefined;
  return nextReply(live, { id, role: 'assistant', text: '', executionId: turn.executionId, kind: 'pending' });
}

/** The results of an execution move on to its latest message. */
function nextReply({ chat, turn }: Live, message: ChatMessage): Live {
  const { outputs, previews } = turn.reply;
  const stripped = { outputs: [], previews: [], resultOwner: false };
  const messages = withoutEmpty(chat.messages, turn.reply).map((shown) =>
    shown.id === turn.reply.id ? { ...shown, ...stripped } : shown,
  );
  const reply: ChatMessage = { ...message, executionStatus: 'running', resultOwner: true, outputs, previews };
  return { chat: { ...chat, ...noThinking, messages }, turn: { ...turn, reply } };
}

/** What has been written beyond the finished messages is the beginning of the next one. */
export function join(live: Live, written: string): Live {
  const { executionId } = live.turn;
  const finished = live.chat.messages.filter(
    (message) => message.role === 'assistant' && message.executionId === executionId && !message.activity,
  );
  const said = finished.flatMap(({ text }) => text || []).join('\n\n');
  const text = written.startsWith(said) ? written.slice(said.length).replace(/^\n\n/, '') : '';
  if (!text) return live;
  const { chat, turn } = nextReply(live, { ...emptyReply(), text, executionId, kind: 'pending' });
  return write({ chat, turn: { ...turn, isJoined: true } }, {});
}

/** The next event that names a message tells which one was joined. */
export function nameJoined(live: Live, event: ChatEvent): Live {
  const { chat, turn } = live;
  const id = event.type === 'conversation' ? event.message.id : 'messageId' in event ? event.messageId : undefined;
  if (id === undefined || holds(chat, id)) return live;
  const reply = { ...turn.reply, id };
  const messages = chat.messages.map((shown) => (shown.id === turn.reply.id ? reply : shown));
  return { chat: { ...chat, messages }, turn: { ...turn, reply, isJoined: false } };
}

export const holds = ({ messages }: ChatState, id: string): boolean => messages.some((message) => message.id === id);

/** A reply that was begun and has said nothing leaves no trace. */
export function withoutEmpty(messages: readonly ChatMessage[], { id, text, thinking, kind }: ChatMessage) {
  const isEmpty = !text && !thinking && (!kind || kind === 'pending');
  return isEmpty ? messages.filter((message) => message.id !== id) : messages;
}
