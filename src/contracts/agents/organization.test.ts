import { expect, test } from 'vitest';
import { isAgentIconId } from './icons.js';
import {
  AgentGroupSaveSchema,
  AgentGroupsSchema,
  AgentOrganizeSchema,
  builtInAgentGroup,
  organization,
} from './organization.js';

const groupId = '00000000-0000-4000-8000-000000000001';
const create = (fields: object) =>
  AgentGroupSaveSchema.parse({ expectedRevision: 0, change: { action: 'create', name: 'A', ...fields } });

test.each([
  ['lucide:router', true],
  ['emoji:🚨', true],
  ['emoji:\u{1f6e1}\ufe0f', true],
  ['emoji:\u{1f6e1}', false],
  ['lucide:Router', false],
  ['lucide:rocket', false],
  ['', false],
])('%j is an icon: %s', (icon, valid) => {
  expect(isAgentIconId(icon)).toBe(valid);
  if (valid) create({ icon });
  else expect(() => create({ icon })).toThrow('Choose an icon from the catalog.');
});

test('a group may do without an icon', () => {
  expect(create({ icon: null }).change).toEqual({ action: 'create', name: 'A', icon: null });
});

test.each([
  ['60 units', ` ${'a'.repeat(60)} `, true],
  ['signs of all kinds', '~ Äußeres 😀', true],
  ['61 units', 'a'.repeat(61), false],
  ['a tab', 'a\tb', false],
  ['a delete character', 'a\x7fb', false],
])('a group name with %s: %s', (_, name, valid) => {
  if (valid) expect(create({ name }).change).toMatchObject({ name: name.trim() });
  else expect(() => create({ name })).toThrow('name');
});

test('20 groups, and 50 agents at once', () => {
  const groups = (count: number) => ({ revision: 1, groups: Array(count).fill({ id: groupId, name: 'A' }) });
  AgentGroupsSchema.parse(groups(20));
  expect(() => AgentGroupsSchema.parse(groups(21))).toThrow('groups');

  const organize = (count: number, patch: object) =>
    AgentOrganizeSchema.parse({ agents: Array(count).fill({ agentId: 'a', expectedRevision: 1 }), patch });
  expect(organize(50, { groupId: null }).patch).toEqual({ groupId: null });
  expect(() => organize(51, { groupId: null })).toThrow('agents');
  expect(() => organize(0, { groupId: null })).toThrow('agents');
  expect(() => organize(1, {})).toThrow('Supply groupId or favorite.');
});

test('a change has the fields of its action only', () => {
  const save = (change: object) => AgentGroupSaveSchema.parse({ expectedRevision: 0, change });
  save({ action: 'reorder', groupIds: Array(20).fill(groupId) });
  expect(() => save({ action: 'reorder', groupIds: Array(21).fill(groupId) })).toThrow('groupIds');
  expect(() => save({ action: 'delete', groupId, name: 'A' })).toThrow('name');
  expect(() => save({ action: 'rename', name: 'A' })).toThrow('groupId');
});

test('system agents have their views, all others the first', () => {
  const ids = ['dar-idovad', 'create-agent', 'network-query', 'knowledge-curator', groupId, '__proto__'];
  expect(ids.map(builtInAgentGroup)).toEqual(['system', 'system', 'vopra', 'knowledge', 'system', 'system']);
});

test('the operations keep their order', () => {
  expect(Object.keys(organization).slice(0, 3)).toEqual([
    'agents.groups.list',
    'agents.groups.suggestIcon',
    'agents.groups.save',
  ]);
});
