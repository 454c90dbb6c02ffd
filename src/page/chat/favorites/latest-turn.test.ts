/*
 * Checks which status wins when the chat, the agent's row and a handoff say different things. Each
 * case overrides parts of an empty chat and a ready agent.
 */
import { expect, test } from 'vitest';
import type { ChatMessage } from '../store/chat-message.js';
import { type ChatState, initialState } from '../store/chat-state.js';
import type { HandoffRecord, HandoffResult } from '../store/handoff-record.js';
import { latestTurn } from './latest-turn.js';

const agent = { id: 'a', status: 'Ready' } as const;
const reply = (executionStatus: ChatMessage['executionStatus']): ChatMessage => ({
  id: 'r',
  role: 'assistant',
  text: 'Done.',
  executionId: 'e1',
  executionStatus,
});
/**
 * The id equals the execution of the reply above, which is what ties the handoff to the turn.
 * Without a status there is no result at all, as for a specialist who has not begun.
 */
const passedOn = (status?: HandoffResult['status']) =>
  [{ id: 'e1', source: { id: 'a' }, ...(status && { result: { status } }) }] as unknown as HandoffRecord[];

test.each<[string, Partial<ChatState>, Partial<typeof agent> | { status: string }, string]>([
  ['nothing yet', {}, {}, 'Ready'],
  ['an error before all else', { status: 'running', historyError: 'No.' }, {}, 'Failed'],
  ['a run that began elsewhere', {}, { status: 'Running' }, 'Working…'],
  ['a conversation that is being read', { historyStatus: 'loading' }, {}, 'Working…'],
  [
    'a specialist who has not begun',
    { messages: [reply('succeeded')], handoffs: passedOn() },
    {},
    'Delegated task running',
  ],
  ['a specialist who was stopped', { messages: [reply('succeeded')], handoffs: passedOn('cancelled') }, {}, 'Stopped'],
  ['a specialist who is done', { messages: [reply('succeeded')], handoffs: passedOn('succeeded') }, {}, 'Completed'],
  ['a reply that was cut off', { messages: [reply('failed')] }, {}, 'Failed'],
  ['what a turn before has passed on', { messages: [], handoffs: passedOn() }, {}, 'Ready'],
])('%s', (_, chat, row, status) => {
  // The directory reports no error here, so a "Failed" comes from the chat itself.
  const turn = latestTurn({ ...initialState, ...chat }, { ...agent, ...row } as typeof agent, '');
  expect(turn.status).toBe(status);
});
