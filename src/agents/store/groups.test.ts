import { beforeEach, expect, test } from 'vitest';
import { openTestWorkspace } from '../workspace.fixture.js';
import type { AgentStore } from './agent-store.js';

let store: AgentStore;
beforeEach(async () => {
  ({ agents: store } = await openTestWorkspace());
});

type Change = Parameters<AgentStore['saveGroup']>[0]['change'];
const save = async (change: Change) => store.saveGroup({ expectedRevision: (await store.groups()).revision, change });
const refused = (code: string, message: string) => ({ code, message });

test('groups are made, renamed and ordered, and never confused', async () => {
  const icon = 'emoji:📊';
  const [work] = (await save({ action: 'create', name: ' Daily Work ', icon })).groups;
  const [, home] = (await save({ action: 'create', name: 'Home' })).groups;
  if (!work || !home) throw new Error('no groups');
  const cases: [Change, string, string][] = [
    [{ action: 'create', name: 'DAILY work' }, 'AGENT_INVALID', 'A group with this name already exists.'],
    [
      { action: 'rename', groupId: home.id, name: 'daily work' },
      'AGENT_INVALID',
      'A group with this name already exists.',
    ],
    [{ action: 'reorder', groupIds: [home.id] }, 'AGENT_INVALID', 'Supply each existing group exactly once.'],
    [{ action: 'reorder', groupIds: [home.id, home.id] }, 'AGENT_INVALID', 'Supply each existing group exactly once.'],
    [{ action: 'delete', groupId: crypto.randomUUID() }, 'AGENT_NOT_FOUND', 'Group no longer exists. Reload groups.'],
  ];
  for (const [change, code, message] of cases) await expect(save(change)).rejects.toMatchObject({ code, message });
  await save({ action: 'rename', groupId: work.id, name: 'daily work' });
  expect(await save({ action: 'reorder', groupIds: [home.id, work.id] })).toEqual({
    revision: 4,
    groups: [home, { ...work, name: 'daily work' }],
  });
  await expect(
    store.saveGroup({ expectedRevision: 3, change: { action: 'create', name: 'Late' } }),
  ).rejects.toMatchObject(refused('AGENT_CONFLICT', 'Groups changed. Reload and retry.'));
  for (let i = 2; i < 20; i++) await save({ action: 'create', name: `${i}` });
  await expect(save({ action: 'create', name: 'One more' })).rejects.toMatchObject(
    refused('AGENT_INVALID', 'The workspace supports up to 20 groups.'),
  );
});

test('agents move together or not at all, and outlive their group', async () => {
  const [group] = (await save({ action: 'create', name: 'Work' })).groups;
  const agents = await Promise.all(['a', 'b'].map((name) => store.create({ name }, name)));
  const ids = agents.map(({ id }) => id);
  const at = (...revisions: number[]) =>
    revisions.map((expectedRevision, i) => ({ agentId: `${ids[i]}`, expectedRevision }));
  const assistant = { agentId: 'dar-idovad', expectedRevision: 1 };
  const patch = { groupId: group?.id ?? null };
  const before = await store.list();
  await expect(store.organize({ agents: at(1, 2), patch })).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
  await expect(store.organize({ agents: [...at(1), ...at(1)], patch })).rejects.toMatchObject({
    code: 'AGENT_INVALID',
  });
  await expect(store.organize({ agents: [...at(1), assistant], patch: { groupId: null } })).rejects.toMatchObject({
    code: 'AGENT_PROTECTED',
  });
  expect(await store.list()).toBe(before);

  expect(await store.organize({ agents: at(1, 1), patch })).toEqual({ agentIds: ids });
  await store.organize({ agents: [assistant], patch: { favorite: true } });
  expect(await store.get('dar-idovad')).toMatchObject({ favorite: true, revision: 2 });
  expect(await save({ action: 'delete', groupId: `${group?.id}` })).toEqual({ revision: 2, groups: [] });
  for (const id of ids) expect(await store.get(id)).toMatchObject({ groupId: null, revision: 3 });
});
