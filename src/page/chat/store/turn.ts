import type { ChatEvent } from '../transport/chat-event.js';
import type { ChatMessage } from './chat-message.js';
import type { Activity, ChatState } from './chat-state.js';
import { addThinking, noThinking } from './thinking.js';

const MAX_STEPS = 8;

/** What a running turn knows beside what its chat shows. */
export interface Turn {
  /** What the user asked for. */
  readonly request: ChatMessage;
  /** The host has named the request, so every other message of the user was added later. */
  readonly isNamed?: boolean;
  /** What the agent writes at the moment. Shown once the host has accepted the turn. */
  readonly reply: ChatMessage;
  /** The page has joined while the reply was written, and does not know its id yet. */
  readonly isJoined?: boolean;
  /** The agent begins each activation with an empty conversation. */
  readonly startsAfresh?: boolean;
  /** Once the host has accepted the turn. */
  readonly executionId?: string;
}

export type Ending = 'succeeded' | 'cancelled' | 'failed';

export interface Live {
  readonly chat: ChatState;
  readonly turn: Turn;
}

export const emptyReply = (): ChatMessage => ({ id: crypto.randomUUID(), role: 'assistant', text: '' });

/** What an event makes of a chat and its turn. Pure: whatever it does not concern keeps its object. */
export function foldEvent(before: Live, event: ChatEvent, now: number): Live {
  const live = before.turn.isJoined ? nameJoined(before, event) : before;
  const { chat, turn } = live;
  switch (event.type) {
    case 'accepted':
      return accept(live, event.outcome);
    case 'written':
      return join(live, event.text);
    case 'conversation':
      return event.message.role === 'user' ? hear(live, event) : speak(live, event);
    case 'input': {
      const { receipt } = event;
      const liveMessages = chat.liveMessages?.map((message) =>
        message.input.messageId === receipt.messageId ? { ...message, receipt } : message,
      );
      return { turn, chat: { ...chat, liveMessages } };
    }
    case 'ui_preview':
      return write(live, { previews: renewed(turn.reply.previews, event.preview, ({ id }) => id) });
    case 'output':
      return write(live, { outputs: renewed(turn.reply.outputs, event.output, ({ path }) => path) });
    case 'handoff':
    case 'completed':
    case 'cancelled':
      return live; // of interest once the turn is over
  }
  // The user has asked to stop: what has happened still counts, but nothing more is written.
  if (chat.status === 'stopping') return live;
  switch (event.type) {
    case 'thinking': {
      const open = replyWith(live, event.messageId);
      if (!open) return live;
      const thoughts = addThinking(open.chat, event);
      const { thinking, thinkingTruncated } = thoughts;
      const written = write(open, { thinking, thinkingTruncated });
      return report(
        { ...written, chat: { ...written.chat, ...thoughts } },
        event.phase === 'end' ? waits : thinks,
        now,
      );
    }
    case 'text': {
      const open = replyWith(live, event.messageId);
      return open ? report(write(open, { text: open.turn.reply.text + event.delta }), writes, now) : live;
    }
    case 'replace-text':
      return report(write(live, { text: event.text }), writes, now);
    case 'progress': {
      const { label, activity } = event;
      const steps = [...chat.activity, { label, at: now, activity }].slice(-MAX_STEPS);
      return report({ turn, chat: { ...chat, activity: steps } }, { label, activity }, now);
    }
    case 'suggestion':
      return { turn, chat: { ...chat, suggestion: { agentId: event.agentId, text: turn.request.text } } };
  }
}

/** The messages once the turn is over. A reply that has nothing to say is shown too: it tells how the turn ended. */
export function endedMessages(live: Live, executionStatus: Ending): ChatState['messages'] {
  const { executionId } = live.turn;
  if (executionId === undefined) return live.chat.messages;
  return write(live, {}).chat.messages.map((message) => {
    if (message.executionId !== executionId || message.role === 'user') return message;
    return { ...message, executionStatus, kind: message.kind === 'pending' ? 'partial' : message.kind };
  });
}

function accept(live: Live, { id, sessionId, startedAt }: Extract<ChatEvent, { type: 'accepted' }>['outcome']): Live {
  const { chat, turn } = write(live, { executionId: id, executionStatus: 'running' });
  const accepted = chat.messages.map((message) =>
    message.id === turn.request.id && !turn.isNamed ? { ...message, executionId: id } : message,
  );
  return {
    turn: { ...turn, executionId: id },
    chat: {
      ...chat,
      messages: turn.startsAfresh ? accepted.filter((message) => message.id === turn.request.id) : accepted,
      sessionId: sessionId ?? chat.sessionId,
      startedAt: chat.startedAt ?? Date.parse(startedAt), // unknown until now when the page has joined late
    },
  };
}

/** What has been written beyond the finished messages is the beginning of the next one. */
function join(live: Live, written: string): Live {
  const { executionId } = live.turn;
  const finished = live.chat.messages.filter(
    (message) => message.role === 'assistant' && message.executionId === executionId && !message.activity,
  );
  const said = finished.map(({ text }) => text).join('');
  const text = written.startsWith(said) ? written.slice(said.length) : '';
  if (!text) return live;
  const { chat, turn } = nextReply(live, { ...emptyReply(), text, executionId, kind: 'pending' });
  return write({ chat, turn: { ...turn, isJoined: true } }, {});
}

function nameJoined(live: Live, event: ChatEvent): Live {
  const { chat, turn } = live;
  const id = event.type === 'conversation' ? event.message.id : 'messageId' in event ? event.messageId : undefined;
  if (id === undefined || holds(chat, id)) return live;
  const reply = { ...turn.reply, id };
  const messages = chat.messages.map((shown) => (shown.id === turn.reply.id ? reply : shown));
  return { chat: { ...chat, messages }, turn: { ...turn, reply, isJoined: false } };
}

type Said = Extract<ChatEvent, { type: 'conversation' }>;

function hear(live: Live, { phase, message }: Said): Live {
  const { chat, turn } = live;
  if (phase !== 'start' || holds(chat, message.id)) return live;
  const messages = withoutEmpty(chat.messages, turn.reply);
  if (turn.isNamed) return { turn, chat: { ...chat, messages: [...messages, message] } };
  const named = messages.map((shown) => (shown.id === turn.request.id ? { ...shown, ...message } : shown));
  return { chat: { ...chat, messages: named }, turn: { ...turn, isNamed: true } };
}

function speak(live: Live, { message }: Said): Live {
  const { chat, turn } = live;
  if (message.id === turn.reply.id) return write(live, message);
  if (!holds(chat, message.id)) return write(nextReply(live, message), {});
  const messages = chat.messages.map((shown) => (shown.id === message.id ? { ...shown, ...message } : shown));
  return { turn, chat: { ...chat, messages } };
}

/** The reply to which streamed words belong; undefined when they belong to a message that is finished. */
function replyWith(live: Live, id: string | undefined): Live | undefined {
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

/** Changes the reply and shows it. */
function write({ chat, turn }: Live, change: Partial<ChatMessage>): Live {
  const reply = { ...turn.reply, ...change };
  const index = chat.messages.findLastIndex(({ id }) => id === reply.id);
  const messages = index < 0 ? [...chat.messages, reply] : chat.messages.with(index, reply);
  return { chat: { ...chat, messages }, turn: { ...turn, reply } };
}

/** Says what the agent does, which is a sign of life. */
const report = ({ chat, turn }: Live, { label, activity }: Step, now: number): Live => ({
  turn,
  chat: { ...chat, progress: label, progressActivity: activity, lastActivityAt: now },
});

interface Step {
  readonly label: string;
  readonly activity: Activity;
}
const thinks: Step = { label: 'Thinking…', activity: { category: 'think', status: 'running' } };
const waits: Step = { label: 'Waiting for the agent…', activity: { category: 'think', status: 'waiting' } };
const writes: Step = {
  label: 'Writing response…',
  activity: { category: 'create', status: 'running', id: 'response' },
};

const holds = ({ messages }: ChatState, id: string): boolean => messages.some((message) => message.id === id);

/** A reply that was begun and has said nothing leaves no trace. */
function withoutEmpty(messages: readonly ChatMessage[], { id, text, thinking, kind }: ChatMessage) {
  const isEmpty = !text && !thinking && (!kind || kind === 'pending');
  return isEmpty ? messages.filter((message) => message.id !== id) : messages;
}

/** The list with the new item last, in place of an old one with the same key. */
const renewed = <Item>(items: readonly Item[] = [], item: Item, keyOf: (item: Item) => string): Item[] => [
  ...items.filter((old) => keyOf(old) !== keyOf(item)),
  item,
];
