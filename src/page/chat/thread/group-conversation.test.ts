import { expect, test } from 'vitest';
import type { ChatMessage } from '../store/chat-message.js';
import { groupConversation } from './group-conversation.js';

/** Written as the id, the kind and the execution: "a:process:1". A message of the user is only an id. */
const message = (text: string): ChatMessage => {
  const [id = '', kind, executionId] = text.split(':');
  const output = { path: `${id}.md` } as never;
  if (!kind) return { id, role: 'user', text: id };
  return { id, role: 'assistant', text: id, kind: kind as 'reply', executionId, thinking: id, outputs: [output] };
};
const show = (messages: readonly ChatMessage[]) =>
  groupConversation(messages).map(({ id, steps, text }) =>
    steps ? `${id} [${steps.map((step) => step.id)}] ${text}` : id,
  );

test.each([
  ['steps and their reply', 'a:process:1 b:process:1 c:reply:1', ['process:a [a,b] c']],
  ['steps that still lead on', 'a:process:1 b:process:1', ['process:a [a,b] ']],
  ['a reply that is being written', 'a:process:1 b:pending:1', ['process:a [a] b']],
  ['a reply that was cut off', 'a:process:1 b:partial:1', ['process:a [a] ', 'b']],
  ['an end that nobody knows', 'a:process:1 b:unknown:1', ['process:a [a] ', 'b']],
  ['two executions', 'a:process:1 b:process:2 c:reply:2', ['process:a [a] ', 'process:b [b] c']],
  ['a word of the user between steps', 'a:process:1 u b:process:1', ['process:a [a] ', 'u', 'process:b [b] ']],
  ['a reply without steps', 'u a:reply:1', ['u', 'a']],
])('%s', (_name, messages, expected) => {
  expect(show(messages.split(' ').map(message))).toEqual(expected);
});

test('a group has the results of all its messages, and the thoughts of its reply alone', () => {
  const steps = ['a:process:1', 'b:process:1'].map(message);
  const paths = (messages: ChatMessage[]) => groupConversation(messages)[0]?.outputs?.map(({ path }) => path);
  expect(paths([...steps, message('c:reply:1')])).toEqual(['a.md', 'b.md', 'c.md']);
  expect(groupConversation(steps)[0]).toMatchObject({ thinking: undefined, kind: 'process' });
});

test('what has not changed keeps its object while the reply grows', () => {
  const steps = ['a:process:1', 'b:process:1'].map(message);
  const reply = message('c:pending:1');
  const before = groupConversation([...steps, reply]);
  expect(groupConversation([...steps, reply])[0]).toBe(before[0]);
  const after = groupConversation([...steps, { ...reply, text: 'c and more' }]);
  expect(after[0]).toMatchObject({ id: 'process:a', text: 'c and more' });
  expect(after[0]?.steps).toBe(before[0]?.steps);
});
