import type { AssistantMessage, Message, SessionEntry } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import { CONVERSATION_ATTRIBUTION, contentHash, promptHash, USER_PROMPT_ATTRIBUTION } from './conversation-message.js';
import { visibleMessages } from './visible-messages.js';

type Line = Message | { customType: string; data: unknown };

/** A conversation file, one entry after the other. */
const entriesOf = (...lines: Line[]): SessionEntry[] =>
  lines.map((line, index) => ({
    id: `e${index}`,
    parentId: index > 0 ? `e${index - 1}` : null,
    timestamp: '',
    ...('role' in line ? { type: 'message', message: line } : { type: 'custom', ...line }),
  }));

const user = (content: string): Message => ({ role: 'user', content, timestamp: 0 });
const answer = (content: AssistantMessage['content'], stopReason: AssistantMessage['stopReason'] = 'stop') =>
  ({ role: 'assistant', content, stopReason }) as AssistantMessage;
const says = (text: string) => answer([{ type: 'text', text }]);
const calls = answer([{ type: 'toolCall', id: 'c', name: 'ls', arguments: { path: '.' } }], 'toolUse');
const result = { role: 'toolResult', toolCallId: 'c', content: [{ type: 'text', text: 'a.md' }] } as Message;

const note = (of: Message, data: object): Line => ({
  customType: CONVERSATION_ATTRIBUTION,
  data: { executionId: 'run', role: of.role, contentHash: contentHash(of.content), ...data },
});
const promptNote = (modelText: string, visiblePrompt: string): Line => ({
  customType: USER_PROMPT_ATTRIBUTION,
  data: { executionId: 'old-run', visiblePrompt, modelPromptHash: promptHash(modelText) },
});

test('shows what the user typed, the answers, and a line for each tool call, with the ids that the window knows', () => {
  const prompt = user('[Execution context]…\n\nlist my files');
  const entries = entriesOf(
    promptNote('[Execution context]…\n\nlist my files', 'list my files'),
    note(prompt, { id: 'm1', visiblePrompt: 'list my files' }),
    prompt,
    note(calls, { id: 'm2' }),
    calls,
    note(result, { id: 'm3', displayText: 'Files listed' }),
    result,
    result, // nobody noted what to show of it
    note(says('One: a.md'), { id: 'm4' }),
    says('One: a.md'),
  );
  const run = { executionId: 'run', activity: false };
  expect(visibleMessages(entries)).toEqual([
    { ...run, role: 'user', content: 'list my files', sourceId: 'm1' },
    { ...run, role: 'assistant', content: calls.content, sourceId: 'm2', kind: 'process' },
    {
      ...run,
      role: 'assistant',
      content: [{ type: 'text', text: 'Files listed' }],
      sourceId: 'm3',
      kind: 'process',
      activity: true,
    },
    { ...run, role: 'assistant', content: says('One: a.md').content, sourceId: 'm4', kind: 'reply' },
  ]);
});

test('a failed attempt is shown only when no other answer of its execution follows', () => {
  const half = answer([{ type: 'text', text: 'Half an' }], 'error');
  const noted = (message: Message, id: string, executionId = 'run') => [note(message, { id, executionId }), message];
  const entries = entriesOf(
    ...noted(half, 'm1'),
    ...noted(half, 'm2'),
    ...noted(says('Whole.'), 'm3'),
    ...noted(half, 'm4', 'next run'),
  );
  expect(visibleMessages(entries).map(({ sourceId }) => sourceId)).toEqual(['m3', 'm4']);
});

test('a note that does not fit its message makes it unknown, and what follows belongs to nobody', () => {
  const entries = entriesOf(
    note(says('one'), { id: 'm1' }),
    says('one'),
    note(says('as it was told'), { id: 'm2' }),
    says('as it was stored'),
    says('three'),
    { customType: CONVERSATION_ATTRIBUTION, data: null },
    says('four'),
  );
  const shown = visibleMessages(entries).map(({ sourceId, kind, executionId }) => [sourceId, kind, executionId]);
  expect(shown).toEqual([
    ['m1', 'reply', 'run'],
    ['e3', 'unknown', undefined],
    ['e4', 'reply', undefined],
    ['e6', 'reply', undefined],
  ]);
});

test('older conversations: the nearest note of a prompt, then the recogniser, then the text as it is stored', () => {
  const entries = entriesOf(
    promptNote('far away', 'hello'),
    promptNote('context\nhello', 'hello'),
    { customType: 'something else', data: {} },
    user('context\nhello'),
    answer([{ type: 'thinking', thinking: 'hm' }]),
    calls,
    answer([{ type: 'text', text: ' ' }]),
    promptNote('other text', 'wrong'),
    user('context\nagain'),
    user('plain'),
    says('done'),
  );
  const recognise = (text: string) => (text.startsWith('context\n') ? `recognised ${text.slice(8)}` : undefined);
  const shown = visibleMessages(entries, recognise).map(({ role, content, executionId }) => [
    role,
    typeof content === 'string' ? content : content.map(({ type }) => type).join(),
    executionId,
  ]);
  expect(shown).toEqual([
    ['user', 'hello', 'old-run'],
    ['assistant', 'thinking', 'old-run'],
    ['user', 'recognised again', undefined],
    ['user', 'plain', undefined],
    ['assistant', 'text', undefined],
  ]);
});
