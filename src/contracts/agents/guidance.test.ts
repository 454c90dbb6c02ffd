import { expect, test } from 'vitest';
import { GuidanceChangeSchema, GuidanceReadSchema, GuidanceSnapshotSchema } from './guidance.js';

const base = { agentId: 'a', expectedRevision: '0'.repeat(64), promptId: 'a.b_c-1' };
const sample = { category: ' Plans ', prompt: ' Plan my week ' };

test('an example is trimmed; its removal names nothing but its id', () => {
  expect(GuidanceChangeSchema.parse({ action: 'add', ...base, ...sample })).toEqual({
    action: 'add',
    ...base,
    category: 'Plans',
    prompt: 'Plan my week',
  });
  GuidanceChangeSchema.parse({ action: 'remove', ...base });
});

test.each<[string, object, string]>([
  ['a removal with a prompt', { action: 'remove', ...base, prompt: 'x' }, 'prompt'],
  ['an example without a category', { action: 'add', ...base, prompt: 'x' }, 'category'],
  ['a prompt id that begins with "-"', { action: 'remove', ...base, promptId: '-a' }, 'promptId'],
  ['a prompt id of 65 units', { action: 'remove', ...base, promptId: 'a'.repeat(65) }, 'promptId'],
  ['a revision in capitals', { action: 'remove', ...base, expectedRevision: 'A'.repeat(64) }, 'expectedRevision'],
])('refuses %s', (_, change, reason) => {
  expect(() => GuidanceChangeSchema.parse(change)).toThrow(reason);
});

test('requests are strict, what comes back is not', () => {
  expect(() => GuidanceReadSchema.parse({ agentId: 'a', more: 1 })).toThrow('more');
  const snapshot = { agentId: 'a', groups: [], quickPromptIds: [] };
  expect(GuidanceSnapshotSchema.parse({ ...snapshot, more: 1 })).toEqual(snapshot);
});
