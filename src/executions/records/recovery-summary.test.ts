import { expect, test } from 'vitest';
import type { OperationEffectSchema, ToolEvidenceSchema } from '../../contracts/executions/tool-evidence.js';
import { operationEffect } from '../operation-calls.js';
import { creationRecoveryText, withCreationRecovery } from './recovery-summary.js';

const trial = '11111111-1111-4111-8111-111111111111';
const tools = (...effects: (OperationEffectSchema | undefined)[]): ToolEvidenceSchema[] =>
  effects.map((effect, index) => ({
    callId: `${index}`,
    name: 'ruruvevev',
    status: 'succeeded',
    startedAt: '',
    endedAt: '',
    effect,
  }));
const listed = (text: string) => text.split('\n\n').filter((paragraph) => paragraph.startsWith('- '));

test('only the answers of known operations leave an effect, and only whole ones', () => {
  const effect = (operation: string, data: unknown) => operationEffect(operation, { ok: true, data });
  expect(effect('agents.update', { id: 'a', revision: 2, name: 'A', other: 1 })).toEqual({
    kind: 'agent-saved',
    agentId: 'a',
    name: 'A',
    revision: 2,
  });
  expect(effect('execution.status', { id: trial, target: { id: 'a' }, status: 'failed' })).toEqual({
    kind: 'trial',
    agentId: 'a',
    executionId: trial,
    status: 'failed',
  });
  expect(effect('output.read', { attribution: { source: 'agent', agentId: 'a', executionId: trial } })).toEqual({
    kind: 'output-read',
    agentId: 'a',
    executionId: trial,
  });
  for (const [operation, data] of [
    ['output.read', { attribution: { source: 'user', agentId: null, executionId: null } }],
    ['output.read', { attribution: null }],
    ['agents.create', { id: 'a', revision: 1, name: 'x'.repeat(101) }],
    ['agents.list', { id: 'a', revision: 1 }],
    ['constructor', {}],
  ] as const) {
    expect(effect(operation, data)).toBeUndefined();
  }
});

test('the last state of each agent and trial is told, of at most five, without markup from names', () => {
  const saved = (agentId: string, revision: number, name?: string) =>
    ({ kind: 'agent-saved', agentId, revision, name }) as const;
  const run = { kind: 'trial', agentId: 'b', executionId: trial } as const;
  const lines = listed(
    creationRecoveryText(
      tools(saved('a', 1), saved('b', 1, '`<b>"x"\n'), { ...run, status: 'running' }, saved('a', 2), {
        ...run,
        status: 'succeeded',
      }),
    ),
  );
  expect(lines).toEqual([
    expect.stringMatching(/^- Saved Agent `a`, revision 2\./),
    expect.stringMatching(/^- Saved Agent "b\\"x\\"\\n" `b`, revision 1\./),
    expect.stringMatching(/: last observed succeeded\./),
  ]);
  const many = listed(creationRecoveryText(tools(...[1, 2, 3, 4, 5, 6].map((number) => saved(`${number}`, 1)))));
  expect(many.slice(0, 5).join()).toContain('`6`');
  expect(many.join()).not.toContain('`1`');
  expect(many.at(-1)).toMatch(/summary is partial/);
});

test('without a save or a trial it says so, and the answer gives way to the summary', () => {
  const { summary } = withCreationRecovery('', tools());
  expect(withCreationRecovery('', tools()).text).toBe(summary);
  expect(listed(summary)).toEqual([expect.stringMatching(/^- No confirmed Agent save or trial/)]);
  const long = withCreationRecovery('é'.repeat(32_000), tools());
  expect(long.truncated).toBe(true);
  expect(long.text.endsWith(`é\n\n${summary}`)).toBe(true);
  expect(Buffer.byteLength(long.text)).toBeLessThanOrEqual(64_000);
});
