import { expect, test } from 'vitest';
import type { AgentDirectoryRow } from '../../shared/agent-directory.js';
import { readAgentDirectory } from '../../shared/agent-directory.js';
import { FakeHost, fakeAgent } from '../../shared/bridge.fixture.js';
import { defaultLibraryView, filterAgentLibrary, type LibraryView, sortAgents } from './library-view.js';

const groupId = '00000000-0000-4000-8000-000000000001';

async function agents(): Promise<AgentDirectoryRow[]> {
  const host = new FakeHost();
  host.agents = [
    fakeAgent({ id: 'dar-idovad', name: 'Ask' }),
    fakeAgent({ id: 'knowledge-curator', name: 'Knowledge Curator', favorite: true }),
    fakeAgent({ id: 'network-query', name: 'Network Query' }),
    fakeAgent({ id: 'a', name: 'Zebra', purpose: 'Compare Routers', createdAt: '2026-05-01T00:00:00.000Z', groupId }),
    fakeAgent({ id: 'b', name: 'Mule', defaultTask: 'Count tickets', createdAt: '2026-05-03T00:00:00.000Z' }),
    fakeAgent({ id: 'c', name: 'Old', archived: true, favorite: true, groupId }),
  ];
  host.states = {
    b: { activeExecutionId: 'e1', resourceIssues: [{ id: '1', kind: 'inputs', resource: '', message: '' }] },
  };
  return readAgentDirectory(host.api);
}

test.each<[string, Partial<LibraryView>, string]>([
  ['everything but archived agents', {}, 'dar-idovad knowledge-curator network-query a b'],
  ['favourites, unless they are archived', { view: 'favorites' }, 'knowledge-curator'],
  ['what needs attention although it runs', { view: 'attention' }, 'b'],
  ['system agents of a built-in group', { view: 'vopra' }, 'network-query'],
  ['system agents of no other group', { view: 'system' }, 'dar-idovad'],
  ['the agents of a group', { view: `group:${groupId}` }, 'a'],
  ["the user's agents without a group", { view: 'ungrouped' }, 'b'],
  ['archived agents', { view: 'archived' }, 'c'],
  ['a purpose, whatever its letters', { query: ' ROUTERS ' }, 'a'],
  ['a saved task', { query: 'tickets' }, 'b'],
  ['what runs', { status: 'Running' }, 'b'],
  ['nothing that fits only one of two filters', { status: 'Running', query: 'routers' }, ''],
])('the library finds %s', async (_, view, ids) => {
  const found = filterAgentLibrary(await agents(), { ...defaultLibraryView, ...view });
  expect(found.map(({ id }) => id).join(' ')).toBe(ids);
});

test('agents are sorted by name, or the newest first and those without a date last', async () => {
  const [, , ...rows] = await agents();
  const undated = rows.map((row) => (row.id === 'a' ? { ...row, createdAt: '' } : row));
  expect(sortAgents(rows, 'name').map(({ name }) => name)).toEqual(['Mule', 'Network Query', 'Old', 'Zebra']);
  expect(sortAgents(undated, 'created').map(({ id }) => id)).toEqual(['network-query', 'c', 'b', 'a']);
});
