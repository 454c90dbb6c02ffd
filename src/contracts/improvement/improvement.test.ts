import { expect, test } from 'vitest';
import { EvaluationPlanSchema, EvaluationStartSchema } from './evaluation.js';
import { ImprovementPrepareSchema, ImprovementRestoreSchema } from './improvement.js';

const agent = { agentId: 'a', expectedRevision: 1 };
const edit = { oldText: 'a', newText: '' };
const prepare = (fields: object) => ImprovementPrepareSchema.safeParse({ ...agent, summary: 'Shorter', ...fields });
const change = (file: object) => prepare({ resources: [{ path: 'AGENTS.md', ...file }] });
const restore = (fields: object) =>
  ImprovementRestoreSchema.safeParse({ ...agent, commit: '0a'.repeat(20), reason: 'Worse', ...fields });
const plan = { ...agent, caseIds: ['state-change'], tiers: ['low'] };
const start = (fields: object) =>
  EvaluationStartSchema.safeParse({ ...plan, expectedFingerprint: 'a'.repeat(64), ...fields });

test.each([
  ['a proposal that changes nothing yet', prepare({})],
  ['a file to remove', change({ content: null })],
  ['a passage to delete', change({ edits: [edit] })],
  ['a version to restore', restore({})],
  ['an approved evaluation', start({ providerUsageApproved: true })],
])('accepted: %s', (_, { error }) => {
  expect(error).toBeUndefined();
});

test.each([
  ['a summary of blanks', prepare({ summary: '  ' })],
  ['an empty patch', prepare({ patch: {} })],
  ['21 files', prepare({ resources: Array(21).fill({ path: 'AGENTS.md', content: '' }) })],
  ['a file of 16,001 characters', change({ content: 'x'.repeat(16_001) })],
  ['no edits', change({ edits: [] })],
  ['21 edits', change({ edits: Array(21).fill(edit) })],
  ['an edit of nothing', change({ edits: [{ oldText: '', newText: 'a' }] })],
  ['a new text and edits at once', change({ content: 'a', edits: [edit] })],
  ['a version to restore without a reason', restore({ reason: undefined })],
  ['a commit in capitals', restore({ commit: '0A'.repeat(20) })],
  ['an evaluation on no tier', EvaluationPlanSchema.safeParse({ ...plan, tiers: [] })],
  ['an evaluation of four repetitions', EvaluationPlanSchema.safeParse({ ...plan, repetitions: 4 })],
  ['an evaluation that nobody approved', start({})],
  ['an evaluation that was declined', start({ providerUsageApproved: false })],
])('refused: %s', (_, { success }) => {
  expect(success).toBe(false);
});
