import { expect, test } from 'vitest';
import type { TraceEventSchema } from '../../../contracts/executions/analysis.js';
import type { ToolEvidenceSchema } from '../../../contracts/executions/tool-evidence.js';
import { event, fakeRecord, tool, usage } from './evidence-host.fixture.js';
import { observedReads, outputsOf, pretty, skillRows, timelineOf, toolRows, totalUsage } from './figures.js';

const record = (events: TraceEventSchema[] = [], tools: ToolEvidenceSchema[] = [], rows = [usage()]) =>
  fakeRecord({}, { tools, analysis: { version: 1, events, usage: rows, truncated: false } });

test('one answer without an estimate leaves the whole without', () => {
  expect(totalUsage(fakeRecord())).toBeUndefined();
  const two = { input: 1_800, totalTokens: 2_400 };
  expect(totalUsage(record([], [], [usage(), usage()]))).toMatchObject({ ...two, estimatedUSD: 0.02 });
  expect(totalUsage(record([], [], [usage({ estimatedUSD: null }), usage()]))).toMatchObject({
    ...two,
    estimatedUSD: null,
  });
});

test('a file that was published twice is one output, as it was written last', () => {
  const published = ['a.md', 'b.md', 'a.md'].map((path, bytes) => event('output', path, { path, bytes }));
  const others = [event('output', 'cut', '{"path":"c.m'), event('context', 'a.md', { path: 'd.md' })];
  expect(outputsOf(record([...published, ...others]))).toEqual([
    { path: 'a.md', bytes: 2 },
    { path: 'b.md', bytes: 1 },
  ]);
});

test('calls of the application count as what they asked for, and a refused one has failed', () => {
  const tools = [
    tool('read'),
    tool('ruruvevev', { operation: 'agents.list', operationSucceeded: true }),
    tool('ruruvevev', { operation: 'agents.list', operationSucceeded: false }),
    tool('read', { status: 'running', endedAt: null }),
    tool('read', { status: 'failed', endedAt: '2026-05-14T07:00:00.000Z' }), // the clock was set back
  ];
  expect(toolRows({ tools })).toEqual([
    { name: 'read', calls: 3, succeeded: 1, failed: 1, ended: 2, milliseconds: 1_500 },
    { name: 'agents.list', calls: 2, succeeded: 1, failed: 1, ended: 2, milliseconds: 3_000 },
  ]);
});

test('a skill counts what was read in its own folder, by tools and by the application', () => {
  const asks = (callId: string, path: string, agentId = 'me', operation = 'resources.read') =>
    event('tool-start', 'ruruvevev', { callId, arguments: { operation, input: { agentId, path } } });
  const events = [
    asks('1', 'skills/a/SKILL.md'),
    asks('2', 'skills/a/SKILL.md'), // refused
    asks('1', 'skills/a/SKILL.md', 'another'),
    asks('1', 'skills/a/SKILL.md', 'me', 'resources.remove'),
    event('tool-start', 'ruruvevev', 'no JSON'),
    event('tool-start', 'ruruvevev', null),
  ];
  const tools = [
    tool('read', { resource: 'skills/a/scripts/x.py' }),
    tool('read', { resource: 'skills/a-b/SKILL.md' }),
    tool('read', { resource: 'skills/a/SKILL.md', status: 'failed' }),
    tool('1', { operationSucceeded: true }),
    tool('2', { operationSucceeded: false }),
  ];
  const resources = { 'AGENTS.md': '', 'skills/a/SKILL.md': 'A', 'skills/a/x.md': '', 'skills/a-b/SKILL.md': 'B' };
  expect(skillRows({ context: { resources } }, observedReads(record(events, tools), 'me'))).toEqual([
    {
      ...{ path: 'skills/a/SKILL.md', name: 'a', content: 'A', reads: 1 },
      files: ['skills/a/scripts/x.py', 'skills/a/SKILL.md'],
    },
    { path: 'skills/a-b/SKILL.md', name: 'a-b', content: 'B', reads: 1, files: ['skills/a-b/SKILL.md'] },
  ]);
});

test('the timeline is searched by label and data together, whatever their case', () => {
  const events = [event('request', 'Turn 1', 'Uplink'), event('response', 'Turn 1'), event('request', 'Turn 2')];
  const found = (query: string, kind: 'all' | 'request' = 'all') =>
    timelineOf(record(events), { query, kind }).map((each) => events.indexOf(each));
  expect([found(''), found('1 UP'), found('turn', 'request'), found('x')]).toEqual([[0, 1, 2], [0], [0, 2], []]);
});

test.each([
  [{ a: 1 }, '{\n  "a": 1\n}'],
  ['{"a":1}', '{\n  "a": 1\n}'],
  ['{"a":1', '{"a":1'],
  [null, 'null'],
])('%j reads as %j', (value, text) => expect(pretty(value)).toBe(text));
