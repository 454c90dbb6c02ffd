import { expect, test } from 'vitest';
import { ExecutionStartSchema } from './execution.js';

const target = { id: 'a', name: 'A', kind: 'agent' };
const start = (fields: object) => ExecutionStartSchema.parse({ target, ...fields });
const account = '00000000-0000-4000-8000-000000000001';

test('without anything to say, the request is still one', () => {
  expect(start({})).toEqual({ target, intent: 'conversation', expectedSessionId: null });
});

test.each<[string, object]>([
  ['a prompt of 64,000 units between blanks', { prompt: ` ${'a'.repeat(64_000)}\n` }],
  ['the manual scope', { activationScope: 'manual' }],
  ['a scope of 100 units', { activationScope: `schedule:${'a-1'.repeat(30)}b` }],
])('accepts %s', (_, fields) => {
  start(fields);
});

test.each<[string, object, string]>([
  ['a prompt of 64,001 units', { prompt: 'a'.repeat(64_001) }, 'prompt'],
  ['a prompt of blanks', { prompt: ' \n' }, 'prompt'],
  ['an account twice', { connectionIds: [account, account] }, 'Duplicate account'],
  ['a schedule without an id', { activationScope: 'schedule:' }, 'activationScope'],
  ['a schedule with "_"', { activationScope: 'schedule:a_b' }, 'activationScope'],
  ['a scope of 101 units', { activationScope: `schedule:${'a'.repeat(92)}` }, 'activationScope'],
  ['a scope that goes on', { activationScope: 'manually' }, 'activationScope'],
])('refuses %s', (_, fields, reason) => {
  expect(() => start(fields)).toThrow(reason);
});
