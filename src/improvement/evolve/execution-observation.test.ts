import { expect, test } from 'vitest';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { executionRecordToObservation } from './execution-observation.js';

type Outcome = Partial<ExecutionRecordSchema['outcome']>;
const call = (name: string, more: object = {}) => ({ callId: '1', name, status: 'succeeded', ...more });
const event = (kind: string, label: string, data = '') => ({ kind, at: '', label, data, truncated: false });

const observe = (
  { outcome, ...record }: Partial<Record<keyof ExecutionRecordSchema, unknown>> & { outcome?: Outcome } = {},
  told: Partial<ExecutionSnapshot> | null = null,
) =>
  executionRecordToObservation(
    {
      outcome: { id: 'run', status: 'succeeded', outputPreview: '', failure: null, ...outcome },
      ...{ text: '', truncated: false, tools: [], toolsTruncated: false, ...record },
    } as ExecutionRecordSchema,
    told,
  );

test.each<[string, Parameters<typeof observe>[0], number]>([
  ['succeeded', {}, 1],
  ['succeeded after a failed operation', { tools: [call('a', { operationSucceeded: false })] }, 0.75],
  ['succeeded after a failed tool', { tools: [call('a'), call('a', { status: 'failed' })] }, 0.75],
  ['failed with a text', { outcome: { status: 'failed' }, text: 'Half' }, 0.35],
  ['failed with a preview', { outcome: { status: 'failed', outputPreview: 'Half' } }, 0.35],
  ['was stopped before it said anything', { outcome: { status: 'cancelled' } }, 0],
])('a run that %s', (_, record, score) => {
  expect(observe(record).feedback.score).toBe(score);
});

test('tool calls become steps and a conversation', () => {
  const tools = [
    call('ruravo', { operation: 'agents.get', operationError: 'AGENT_NOT_FOUND' }),
    call('bash', { status: 'failed' }),
  ];
  const { trajectory } = observe({ tools });
  expect(JSON.stringify(trajectory.steps)).toBe(
    '[{"turn":1,"tool":"agents.get","status":"succeeded","error":"AGENT_NOT_FOUND"},{"turn":2,"tool":"bash","status":"failed","error":null}]',
  );
  expect(trajectory.conversation).toEqual([
    { role: 'assistant', tool_calls: [{ function: 'agents.get', arguments: { cmd: 'agents.get' } }] },
    { role: 'tool', content: 'ERROR: AGENT_NOT_FOUND' },
    { role: 'assistant', tool_calls: [{ function: 'bash', arguments: { cmd: 'bash' } }] },
    { role: 'tool', content: 'ERROR: tool call failed' },
  ]);
});

test('requests count only where all of them were seen', () => {
  const events = [event('request', 'Model request'), event('runtime', 'Cache warming usage')];
  const countsOf = (analysis?: object) => {
    const { taskRequestCount, cacheWarmingCount, retryOrDiagnosticCount } = observe({ analysis }).task.metadata;
    return [taskRequestCount, cacheWarmingCount, retryOrDiagnosticCount];
  };
  expect(countsOf()).toEqual([null, null, null]);
  expect(countsOf({ events, truncated: false })).toEqual([1, 1, 0]);
  expect(countsOf({ events, truncated: true })).toEqual([null, 1, 0]);
  expect(countsOf({ events: [], truncated: false })).toEqual([null, 0, 0]);
});

test('the last events that tell of trouble are kept', () => {
  const events = [
    ...Array.from({ length: 6 }, (_, index) => event('tool-end', `${index}`, 'Permission Denied'.padEnd(400, '.'))),
    event('tool-end', 'fine', 'done'),
    event('runtime', 'last'),
  ];
  const { tailDiagnostics } = observe({ analysis: { events, truncated: false } }).task.metadata;
  expect(tailDiagnostics).toMatchObject([
    { label: '2' },
    { label: '3' },
    { label: '4' },
    { label: '5' },
    { label: 'last' },
  ]);
  expect(tailDiagnostics).toHaveProperty('0.data.length', 300);
});

test('what the run was told', () => {
  const context = { bash: true, connections: [] } as unknown as ExecutionSnapshot['context'];
  expect(observe().task).toMatchObject({ input: '', metadata: { promptMissing: true, snapshotContext: null } });
  expect(observe({}, { prompt: ' ', context }).task.metadata).toMatchObject({
    promptMissing: true,
    snapshotContext: { bash: true, coding: false, ontologyAccess: 'none', enabledConnectors: [] },
  });
  expect(observe({}, { prompt: ' Count. ' }).task).toMatchObject({ input: ' Count. ' });
});
