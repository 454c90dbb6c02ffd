import { expect, test } from 'vitest';
import { AgentIdSchema, AgentRecordSchema } from './agent.js';

test('an old record gets its defaults, and its fields come out in the order that readers page through', () => {
  const record = AgentRecordSchema.parse({
    updatedAt: 'then',
    createdAt: 'then',
    revision: 1,
    directory: '/agents/a',
    ownership: 'user',
    id: 'a',
    archived: true,
    groupId: null,
    coding: null,
    name: 'A',
  });
  expect(JSON.stringify(record)).toBe(
    '{"name":"A","enabledConnectors":[],"purpose":"","tier":null,"new":false,"bash":false,"coding":null,' +
      '"ontologyAccess":"read","defaultTask":"","bundledSkills":[],"inputs":[],"outputRules":"","groupId":null,' +
      '"archived":true,"definitionVersion":null,"icon":null,"id":"a","ownership":"user","directory":"/agents/a",' +
      '"revision":1,"createdAt":"then","updatedAt":"then"}',
  );
});

test.each([
  ['dar-idovad', true],
  ['6A2f41c0-5e0b-4c53-9d0a-0d3c8a1b2c3d', true],
  ['a'.repeat(80), true],
  ['a'.repeat(81), false],
  ['a_b', false],
  ['a.b', false],
  [' a', false],
  ['', false],
])('agent id %j: %s', (id, valid) => {
  expect(AgentIdSchema.safeParse(id).success).toBe(valid);
});
