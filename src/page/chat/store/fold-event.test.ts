import { describe, expect, test } from 'vitest';
import type { OutputWriteResultSchema } from '../../../contracts/outputs/output-result.js';
import type { ChatEvent } from '../transport/chat-event.js';
import type { ChatMessage } from './chat-message.js';
import { type ChatState, initialState } from './chat-state.js';
import { endedMessages, foldEvent } from './fold-event.js';
import { MAX_WRITTEN_CHARS } from './thinking.js';
import type { Live } from './turn.js';

const executionId = 'e1';
const request: ChatMessage = { id: 'page', role: 'user', text: 'Do it', images: [] };
const fresh = (chat: Partial<ChatState> = {}): Live => ({
  chat: { ...initialState, status: 'running', messages: [request], ...chat },
  turn: { request, reply: { id: 'reply', role: 'assistant', text: '' } },
});
const accepted = { type: 'accepted', outcome: { id: executionId, startedAt: '2026-01-01T00:00:00Z' } } as ChatEvent;
const play = (events: ChatEvent[], live = fresh()) => events.reduce((now, event) => foldEvent(now, event, 7), live);

const said = (id: string, more: object = {}, phase: 'start' | 'end' = 'end'): ChatEvent => ({
  type: 'conversation',
  executionId,
  phase,
  message: { id, role: 'assistant', text: '', executionId, ...more },
});
const words = (delta: string, messageId?: string): ChatEvent => ({ type: 'text', executionId, delta, messageId });
const thought = (phase: 'start' | 'delta' | 'end', text: string): ChatEvent => ({
  type: 'thinking',
  executionId,
  phase,
  text,
  messageId: 'a',
});
const output = (path: string, revision = '1'): ChatEvent => ({
  type: 'output',
  executionId,
  output: { path, revision } as OutputWriteResultSchema,
});

describe('messages', () => {
  test('the host names them, and an empty reply gives way to what is said', () => {
    const { chat } = play([
      accepted,
      said('u1', { role: 'user', text: 'Do it' }, 'start'),
      said('a', { kind: 'pending' }, 'start'),
      words('Yes.', 'a'),
      said('a', { text: 'Yes.', kind: 'process' }),
      said('a2', { kind: 'pending' }, 'start'),
      said('a2', { kind: 'process' }), // it only called a tool
      said('t1', { text: 'File read', kind: 'process', activity: true }),
      said('u2', { role: 'user', text: 'Quicker' }, 'start'),
      words('Done', 'b'),
    ]);
    expect(chat.messages).toMatchObject([
      { id: 'u1', images: [] },
      { id: 'a', text: 'Yes.', kind: 'process' },
      { id: 'a2', text: '' },
      { id: 't1', activity: true },
      { id: 'u2' },
      { id: 'b', text: 'Done', kind: 'pending', executionStatus: 'running' },
    ]);
  });

  test('until the first word the reply stands below all that the user has said', () => {
    const heard = (id: string) => said(id, { role: 'user', text: 'Do it' }, 'start');
    const { chat } = play([accepted, heard('u1'), heard('u2')]);
    expect(chat.messages.map(({ id, executionStatus }) => [id, executionStatus])).toEqual([
      ['u1', undefined],
      ['u2', undefined],
      ['reply', 'running'],
    ]);
  });

  test('an answer that broke off gives way to the next attempt', () => {
    const { chat } = play([
      accepted,
      said('a', { kind: 'pending' }, 'start'),
      thought('delta', 'Hm.'),
      words('Half an', 'a'),
      said('a', { text: '', thinking: '', kind: 'pending' }, 'start'),
      said('b', { kind: 'pending' }, 'start'),
      words('Whole.', 'b'),
    ]);
    expect(chat.messages.map(({ id, text }) => [id, text])).toEqual([
      ['page', 'Do it'],
      ['b', 'Whole.'],
    ]);
    expect(chat.thinking).toBe('');
  });

  test('a page that joins late shows what was written since the last finished message', () => {
    const finished: ChatMessage = { id: 'a', role: 'assistant', text: 'I look.', executionId, kind: 'process' };
    const live = fresh({ messages: [request, finished] });
    const { chat } = play([accepted, { type: 'written', executionId, text: 'I look.\n\nIt is' }], live);
    expect(chat.messages.map(({ text }) => text)).toEqual(['Do it', 'I look.', 'It is']);
  });

  test('words for a finished message are dropped', () => {
    const before = play([accepted, said('a', { text: 'Yes.' }), said('b', {}, 'start')]);
    expect(play([words(' Late.', 'a')], before)).toBe(before);
  });

  test('the latest reply has all results, each once and the newest last', () => {
    const { chat } = play([
      accepted,
      said('a', {}, 'start'),
      output('one.md'),
      output('two.md'),
      output('one.md', '2'),
      said('a', { text: 'Written' }),
      said('b', {}, 'start'),
      output('three.md'),
    ]);
    const [, a, b] = chat.messages;
    expect(a).toMatchObject({ id: 'a', outputs: [], resultOwner: false });
    expect(b?.outputs?.map(({ path, revision }) => path + revision)).toEqual(['two.md1', 'one.md2', 'three.md1']);
    expect(b?.resultOwner).toBe(true);
  });

  test('a message that an event does not concern keeps its object', () => {
    const old = { id: 'old', role: 'assistant', text: 'Before' } as const;
    const before = play([accepted, said('a', {}, 'start')], fresh({ messages: [old, request] }));
    const after = play([words('word', 'a')], before);
    expect(after.chat.messages.map((message, index) => message === before.chat.messages[index])).toEqual([
      true,
      true,
      false,
    ]);
  });

  test('after a stop nothing more is written, but results and the end still count', () => {
    const live = play([accepted, said('a', {}, 'start'), words('Some', 'a')]);
    const stopping = { ...live, chat: { ...live.chat, status: 'stopping' as const } };
    const after = play([words(' more', 'a'), thought('delta', 'hm'), output('one.md'), words('new', 'b')], stopping);
    expect(endedMessages(after, 'cancelled')).toMatchObject([
      request,
      { id: 'a', text: 'Some', outputs: [{ path: 'one.md' }], executionStatus: 'cancelled' },
    ]);
  });

  test('an agent that starts afresh shows only the request', () => {
    const live = fresh({ messages: [{ id: 'old', role: 'user', text: 'Before' }, request] });
    const { chat } = play([accepted], { ...live, turn: { ...live.turn, startsAfresh: true } });
    expect(chat.messages.map(({ id }) => id)).toEqual(['page']);
  });
});

describe('thinking', () => {
  test('the end of a block takes the place of its pieces, and blocks are apart', () => {
    const { chat } = play([
      accepted,
      thought('start', ''),
      thought('delta', 'Fir'),
      thought('end', 'First.'),
      thought('start', ''),
      thought('delta', 'Sec'),
      thought('end', 'Second.'),
    ]);
    expect(chat.messages.at(-1)?.thinking).toBe('First.\n\nSecond.');
    expect(chat.progressActivity).toEqual({ category: 'think', status: 'waiting' });
  });

  test('what is too long is cut, and the reply says so to its end', () => {
    const long = 'x'.repeat(MAX_WRITTEN_CHARS + 1);
    const { chat } = play([accepted, words(long), words('more')]);
    expect(chat.messages.at(-1)).toMatchObject({ text: long.slice(1), truncated: true });
    const live = play([accepted, thought('start', ''), thought('delta', long), thought('end', 'Short.')]);
    expect(live.chat).toMatchObject({ thinking: 'Short.', thinkingTruncated: true });
    expect(play([said('b', {}, 'start')], live).chat).toMatchObject({ thinking: '', thinkingTruncated: false });
  });
});

test('only the latest steps are kept', () => {
  const activity = { category: 'read', status: 'running' } as const;
  const steps = Array.from(
    { length: 9 },
    (_, n): ChatEvent => ({ type: 'progress', executionId, label: `${n}`, activity }),
  );
  const { chat } = play(steps, fresh({ activity: [{ label: 'Request sent', at: 1 }] }));
  expect(chat.activity.map(({ label }) => label).join('')).toBe('12345678');
  expect(chat).toMatchObject({ progress: '8', progressActivity: activity, lastActivityAt: 7 });
});
