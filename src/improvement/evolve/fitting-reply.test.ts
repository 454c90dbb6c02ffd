import { expect, test } from 'vitest';
import type { ImprovementEvolvedSchema } from '../../contracts/improvement/evolution.js';
import type { ImprovementSummarySchema } from '../../contracts/improvement/improvement.js';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { InMemoryAgentWorkspace } from './engine/agent-workspace.js';
import { fittingReply } from './fitting-reply.js';
import { computeLightweightScoreboard } from './scoreboard.js';

const long = (length: number) => 'x'.repeat(length);

function replyWith(signals: Record<string, unknown>, fields: Partial<ImprovementEvolvedSchema> = {}) {
  const scoreboard = computeLightweightScoreboard(new InMemoryAgentWorkspace(), []);
  const told = { summary: 'Better.', scoreboardBefore: scoreboard, scoreboardAfter: scoreboard, changedResources: [] };
  return { ...told, signals, ...fields } as unknown as ImprovementEvolvedSchema;
}

test('the largest texts go first, and as few as possible', () => {
  const rows = [{ compressed: long(9_000) }, { compressed: long(20_000) }, { compressed: long(8_000) }];
  const { signals } = fittingReply(replyWith({ TrajectoryCompressor: { per_task: rows } }));
  const left = [rows[0], { compressed: '[20002 bytes left out]' }, rows[2]];
  expect(signals).toEqual({ TrajectoryCompressor: { per_task: left } });
  expect(rows[1]?.compressed).toHaveLength(20_000);
});

test('the largest reply can be sent, with the proposal and its new state', () => {
  const names = Array.from({ length: 250 }, (_, index) => `${index}`.padEnd(224, 'x'));
  const skills = names.map((name) => [`skills/${name}/SKILL.md`, ''] as const);
  const scoreboard = computeLightweightScoreboard(InMemoryAgentWorkspace.fromAgentResources(new Map(skills)), []);
  const changedResources = skills.slice(0, 20).map(([path]) => path);
  const summary = '數'.repeat(999);
  const reports = [{ operator_name: long(200), count: 20, details: { summary } }];
  const claims = Array.from({ length: 5_000 }, (_, index) => ({ claim: `${index}` }));
  const reply = fittingReply(
    replyWith(
      { ClaimReader: { claims, texts: names.map(() => long(300)) }, PassFailReader: { n_tasks: 1 } },
      { mutated: true, summary, reports, changedResources, scoreboardBefore: scoreboard, scoreboardAfter: scoreboard },
    ),
  );
  const id = '00000000-0000-4000-8000-000000000001';
  const commit = 'a'.repeat(40);
  const improvement: ImprovementSummarySchema = {
    ...{ id, agentId: id, summary: summary.slice(0, 600), createdAt: new Date(0).toISOString(), changedResources },
    ...{ status: 'superseded', active: false, baseRevision: 100_000, currentRevision: 100_000, changedFields: [] },
    ...{ hasTrial: false, trialExecutionIds: [], appliedCommit: commit, beforeCommit: commit },
  };
  const sent = JSON.stringify({ ...reply, improvement, applied: improvement });
  expect(Buffer.byteLength(sent)).toBeLessThan(JSON_PAYLOAD_BUDGET);
});
