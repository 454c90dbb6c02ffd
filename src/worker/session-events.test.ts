import type { AssistantMessage, Tool } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import { ActiveExecution } from './active-execution.js';
import { ConversationRecorder } from './conversation-recorder.js';
import { SessionEvents } from './session-events.js';

const renderUi = { name: 'render_ui' } as Tool;

function begin(tools: Tool[] = []) {
  const sent: WorkerEvent[] = [];
  const execution = new ActiveExecution('one', (event) => sent.push(event), { all: new Set() });
  execution.recorder = new ConversationRecorder(execution, 'Hi', { appendCustomEntry: () => '' });
  const events = new SessionEvents(
    () => execution,
    { agent: { tools } as never },
    '/agents/garden/kept/3f2a',
    '/agents/garden',
  );
  return { sent, execution, events };
}

test.each([
  ['/agents/garden/skills/report/SKILL.md', 'skills/report/SKILL.md'],
  ['/agents/garden/kept/3f2a/skills/library-1/s/01.md', 'skills/library-1/s/01.md'],
  ['AGENTS.md', 'AGENTS.md'],
  ['predefine-skills/use-torvek/SKILL.md', 'predefine-skills/use-torvek/SKILL.md'],
  ['/agents/other/skills/report/SKILL.md', undefined],
  ['work/AGENTS.md', undefined],
  [7, undefined],
])('a call that reads %s names the resource %s', (path, resource) => {
  const { sent, events } = begin();
  events.receive({ type: 'tool_execution_start', toolCallId: 'call', toolName: 'read', args: { path } });
  const call = sent.find((event) => event.type === 'tool');
  expect(call?.tool.resource).toBe(resource);
});

test.each([
  ['is reported after the end of its call', [renderUi], ['output_error']],
  ['is nothing to report when the session has no such tool', [], []],
])('a result that could not be shown %s', (_name, tools, more) => {
  const { sent, events } = begin(tools);
  const call = { toolCallId: 'call', toolName: 'render_ui' };
  events.receive({ type: 'tool_execution_end', ...call, result: { content: [], details: 1n }, isError: true });
  expect(sent.map(({ type }) => type)).toEqual(['trace', 'tool', 'progress', ...more]);
});

const answer = (more: Partial<AssistantMessage>) => ({ role: 'assistant', content: [], ...more }) as AssistantMessage;

test('only the last answer decides whether an execution failed', () => {
  const { execution, events } = begin();
  events.receive({ type: 'turn_end', message: answer({ stopReason: 'error', errorMessage: '503' }) });
  expect(execution.failure).toBe('503');
  events.receive({ type: 'turn_end', message: answer({ stopReason: 'stop' }) });
  expect(execution).toMatchObject({ failure: undefined, aborted: false });
  events.receive({ type: 'turn_end', message: answer({ stopReason: 'aborted' }) });
  expect(execution.aborted).toBe(true);
});

test.each([
  ['compaction', ['usage']],
  ['cache_warm', []],
] as const)('what a request of the kind "%s" has cost is told here: %j', (kind, told) => {
  const { sent, events } = begin();
  const cost = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0, total: 0.1 };
  const usage = { input: 1, output: 1, cacheRead: 0, cacheWrite: 0, totalTokens: 2, cost };
  const entry = { type: 'usage', kind, provider: 'openai', model: 'm', usage } as const;
  events.receive({ type: 'entry_appended', entry: { ...entry, id: '', parentId: null, timestamp: '' } });
  expect(sent.map(({ type }) => type)).toEqual(told);
});

test('a message too long to be shown is cut between two characters, and blank thoughts are left out', () => {
  const { sent, events } = begin();
  const text = `${'x'.repeat(63_999)}😀`;
  const content = [
    { type: 'thinking' as const, thinking: ' \n' },
    { type: 'text' as const, text },
  ];
  events.receive({ type: 'message_end', message: answer({ content, stopReason: 'length' }) });
  const shown = sent.flatMap((event) =>
    event.type === 'conversation' && event.phase === 'end' ? [event.message] : [],
  );
  expect(shown).toEqual([
    {
      id: expect.any(String),
      role: 'assistant',
      executionId: 'one',
      kind: 'partial',
      text: 'x'.repeat(63_999),
      truncated: true,
    },
  ]);
});
