import { expect, test } from 'vitest';
import type { ChatMessage } from './chat-message.js';
import { mergeMessages } from './merge-messages.js';

const files = [{ name: 'a.txt', mimeType: 'text/plain', data: 'QQ==' }];
const user = (text: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: `u-${text}`,
  role: 'user',
  text,
  ...more,
});
const agent = (id: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id,
  role: 'assistant',
  text: id,
  ...more,
});
const stopped = { executionId: 'e2', executionStatus: 'cancelled' };
const failed = { executionId: 'e2', executionStatus: 'failed' };

const cases: [string, ChatMessage[], ChatMessage[], object[]][] = [
  [
    'attachments go to the same words, in order',
    [user('Yes'), agent('a'), user('Yes', { id: 'page', files })],
    [user('Yes'), agent('a'), user('Yes', { id: 'second' })],
    [{ id: 'u-Yes' }, { id: 'a' }, { id: 'second', files }],
  ],
  [
    'thoughts survive unless the host has its own, empty ones included',
    [agent('a', { thinking: 'Hm' }), agent('b', { thinking: 'Hm' })],
    [agent('a'), agent('b', { thinking: '' })],
    [{ thinking: 'Hm' }, { thinking: '' }],
  ],
  [
    'a reply that was cut off stays behind its question',
    [user('One'), agent('a'), user('Two'), agent('page', { ...stopped, kind: 'partial' })],
    [user('One'), agent('a'), user('Two'), user('Three')],
    [{ text: 'One' }, { id: 'a' }, { text: 'Two' }, { id: 'page' }, { text: 'Three' }],
  ],
  [
    'a reply that the host never named is found by its execution, and keeps the id of the page',
    [user('One'), agent('page', stopped)],
    [user('One'), agent('a', { ...stopped, kind: 'partial' })],
    [{ text: 'One' }, { id: 'page', text: 'a' }],
  ],
  [
    'and so is one that the host has saved as what was left of it',
    [user('One'), agent('a', { ...stopped, kind: 'process' }), agent('b', { ...stopped, kind: 'partial' })],
    [user('One'), agent('a', { ...stopped, kind: 'process' }), agent('card', { ...stopped, kind: 'partial' })],
    [{ text: 'One' }, { id: 'a' }, { id: 'b', text: 'card' }],
  ],
  [
    'and gives way to several replies of it',
    [user('One'), agent('page', stopped)],
    [user('One'), agent('a', { ...stopped, kind: 'process' }), agent('b', { ...stopped, kind: 'partial' })],
    [{ text: 'One' }, { id: 'a' }, { id: 'b' }],
  ],
  [
    'an answer that could not be saved stays behind what was said before it',
    [user('One'), agent('a', { ...failed, kind: 'process' }), agent('b', { ...failed, kind: 'reply' })],
    [user('One'), agent('a', { ...failed, kind: 'process' })],
    [{ text: 'One' }, { id: 'a' }, { id: 'b' }],
  ],
  [
    'a question whose execution left no trace stays with its answer; one that was never accepted goes',
    [user('One'), agent('a'), user('Refused'), user('Two', { executionId: 'e2' }), agent('page', stopped)],
    [user('One'), agent('a')],
    [{ text: 'One' }, { id: 'a' }, { text: 'Two' }, { id: 'page' }],
  ],
];

test.each(cases)('%s', (_, shown, saved, expected) => {
  const merged = mergeMessages(shown, { messages: saved, hasEarlier: false });
  expect(merged).toHaveLength(expected.length);
  expect(merged).toMatchObject(expected);
  const again = mergeMessages(merged, { messages: saved, hasEarlier: false });
  expect(again.every((message, index) => message === merged[index])).toBe(true);
});

test('the end of a long conversation joins what is shown before it', () => {
  const shown = [user('One', { files }), agent('a'), agent('b')];
  const merged = mergeMessages(shown, { messages: [agent('b'), user('One', { id: 'again' })], hasEarlier: true });
  expect(merged).toEqual([...shown, user('One', { id: 'again' })]);
  const unknown = [agent('c'), agent('d')];
  expect(mergeMessages(shown, { messages: unknown, hasEarlier: true })).toEqual(unknown);
});
