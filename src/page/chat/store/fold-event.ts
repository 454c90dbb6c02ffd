import type { ChatEvent } from '../transport/chat-event.js';
import type { Activity, ChatState } from './chat-state.js';
import { holds, join, nameJoined, replyWith, speak, withoutEmpty, write } from './live-reply.js';
import { addThinking, MAX_WRITTEN_CHARS } from './thinking.js';
import type { Ending, Live } from './turn.js';

const MAX_STEPS = 8;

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
      return event.message.role === 'user' ? hear(live, event) : speak(live, event.message);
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
    case 'waiting':
      return report(write(live, {}), isOccupied, now);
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
      if (!open) return live;
      const text = open.turn.reply.text + event.delta;
      const truncated = text.length > MAX_WRITTEN_CHARS || undefined;
      return report(write(open, { text: text.slice(0, MAX_WRITTEN_CHARS), truncated }), writes, now);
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

function hear(live: Live, { phase, message }: Extract<ChatEvent, { type: 'conversation' }>): Live {
  const { chat, turn } = live;
  if (phase !== 'start' || holds(chat, message.id)) return live;
  if (turn.isNamed) {
    // A reply that has been begun answers this too.
    const before = withoutEmpty(chat.messages, turn.reply);
    const begun = before.length < chat.messages.length ? [turn.reply] : [];
    return { turn, chat: { ...chat, messages: [...before, message, ...begun] } };
  }
  const named = chat.messages.map((shown) => (shown.id === turn.request.id ? { ...shown, ...message } : shown));
  return { chat: { ...chat, messages: named }, turn: { ...turn, isNamed: true } };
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
const isOccupied: Step = {
  label: 'Waiting until the agent has finished another task…',
  activity: { category: 'think', status: 'waiting' },
};
const writes: Step = {
  label: 'Writing response…',
  activity: { category: 'create', status: 'running', id: 'response' },
};

/** The list with the new item last, in place of an old one with the same key. */
const renewed = <Item>(items: readonly Item[] = [], item: Item, keyOf: (item: Item) => string): Item[] => [
  ...items.filter((old) => keyOf(old) !== keyOf(item)),
  item,
];
