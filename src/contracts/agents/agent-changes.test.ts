import { expect, test } from 'vitest';
import { AgentCreateSchema, AgentDeleteSchema, AgentUpdateSchema } from './agent-changes.js';
import { DEFAULT_AGENT_TOOLS } from './resource-selection.js';

const update = (patch: object) => AgentUpdateSchema.parse({ agentId: 'a', expectedRevision: 1, patch });

test('every new agent gets a resource selection of its own', () => {
  const first = AgentCreateSchema.parse({ name: 'A', instructions: ' Be kind. ' });
  expect(first.instructions).toBe(' Be kind. ');
  first.resourceSelection.tools.pop();
  expect(AgentCreateSchema.parse({ name: 'B' }).resourceSelection).toEqual({
    tools: [...DEFAULT_AGENT_TOOLS],
    plugins: [],
    skills: [],
    connections: [],
  });
});

test('a change fills in nothing that it leaves out', () => {
  expect(update({ bash: true }).patch).toEqual({ bash: true });
  expect(update({ tier: null, coding: null }).patch).toEqual({ tier: null, coding: null });
});

test.each<[object, string]>([
  [{}, 'Supply at least one changed field.'],
  [{ name: undefined }, 'Supply at least one changed field.'],
  [{ instructions: 'x' }, 'instructions'],
  [{ id: 'b' }, 'id'],
  [{ icon: null }, 'icon'],
])('refuses the change %j', (patch, reason) => {
  expect(() => update(patch)).toThrow(reason);
});

test('a deletion must be confirmed', () => {
  const deletion = { agentId: 'a', expectedRevision: 1 };
  AgentDeleteSchema.parse({ ...deletion, confirm: true });
  expect(() => AgentDeleteSchema.parse({ ...deletion, confirm: false })).toThrow('confirm');
  expect(() => AgentDeleteSchema.parse(deletion)).toThrow('confirm');
});
