import type { AssistantMessage } from '@ulmira/pi-runtime';
import { expect, test } from 'vitest';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import { ActiveExecution } from './active-execution.js';
import { ConversationRecorder } from './conversation-recorder.js';
import { SessionEvents } from './session-events.js';

function begin() {
  const sent: WorkerEvent[] = [];
  const execution = new ActiveExecution('one', (event) => sent.push(event), { all: new Set() });
  execution.recorder = new ConversationRecorder(execution, 'Hi', { appendCustomEntry: () => '' });
  const events = new SessionEvents(() => execution, '/agents/garden');
  return { sent, execution, events };
}

test.each([
  ['/agents/garden/skills/report/SKILL.md', 'skills/report/SKILL.md'],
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

test('a result that could not be shown is reported after the end of its call', () => {
  const { sent, events } = begin();
  const call = { toolCallId: 'call', toolName: 'render_ui' };
  events.receive({ type: 'tool_execution_end', ...call, result: { content: [], details: 1n }, isError: true });
  expect(sent.map(({ type }) => type)).toEqual(['trace', 'tool', 'progress', 'output_error']);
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
