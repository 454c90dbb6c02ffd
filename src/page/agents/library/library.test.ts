import { expect, onTestFinished, test, vi } from 'vitest';
import type { AgentGroupsSchema } from '../../../contracts/agents/organization.js';
import { type AgentDirectoryRow, readAgentDirectory } from '../../shared/agent-directory.js';
import { FakeHost, fakeAgent, refusal } from '../../shared/bridge.fixture.js';
import { Store } from '../../shared/store.js';
import { Library } from './library.js';
import { defaultLibraryView } from './library-view.js';

const groups: AgentGroupsSchema = {
  revision: 3,
  groups: ['one', 'two', 'three'].map((name, n) => ({ id: `00000000-0000-4000-8000-00000000000${n}`, name })),
};
const idOf = (name: string) => groups.groups.find((group) => group.name === name)?.id ?? '';

async function openLibrary() {
  const host = new FakeHost();
  host.agents = Array.from({ length: 60 }, (_, n) => fakeAgent({ id: `agent-${n}`, name: `Agent ${n}` }));
  host.answers['agents.groups.list'] = () => groups;
  const directory = { refresh: vi.fn(async () => {}), renew: vi.fn(async () => {}) };
  const library = new Library(host.api, directory, new Store(defaultLibraryView));
  onTestFinished(library.start());
  await expect.poll(() => library.state.groups).toBeDefined();
  const agents = await readAgentDirectory(host.api);
  return { host, library, directory, agents, first: agents[0] as AgentDirectoryRow };
}

test('a refused change keeps its dialog, and reads what the next attempt needs', async () => {
  const { host, library, directory, first } = await openLibrary();
  host.answers['agents.update'] = () => refusal('AGENT_CONFLICT', 'agents.update', 'Agent changed.');
  library.ask({ about: 'agent', agent: first });
  await library.describe(first, 'New name', '');
  expect(library.state).toMatchObject({ busy: false, dialog: { about: 'agent' }, notice: '' });
  expect(library.state.error).toContain('Agent changed.');
  expect(directory.renew).toHaveBeenCalledWith([first.id]);
  expect(host.count('agents.groups.list')).toBe(2);

  host.answers['agents.update'] = () => first as never;
  const saving = library.describe(first, 'New name', '');
  library.leave(); // whoever closes it now could not be told of a refusal
  expect(library.state).toMatchObject({ busy: true, dialog: { about: 'agent' } });
  await saving;
  expect(library.state).toMatchObject({ dialog: undefined, error: '', notice: 'Changes saved.' });
  expect(host.requests.findLast(({ operation }) => operation === 'agents.update')?.input).toEqual({
    agentId: first.id,
    expectedRevision: first.revision,
    patch: { name: 'New name', purpose: '' },
  });
});

test('at most fifty agents are selected, and only as long as they are in sight', async () => {
  const { library, agents } = await openLibrary();
  library.select(agents.map(({ id }) => id));
  expect(library.state.selected).toHaveLength(50);
  library.show({ sort: 'created' });
  expect(library.state.selected).toHaveLength(50);
  library.keepSelected(agents.slice(49)); // the others were moved elsewhere, by another window
  library.toggle('agent-55');
  expect(library.state.selected).toEqual([agents[49]?.id, 'agent-55']);
  library.show({ query: 'a' });
  expect(library.state.selected).toEqual([]);
});

test.each([
  ['two', -1, ['two', 'one', 'three']],
  ['two', 1, ['one', 'three', 'two']],
] as const)('the group %s moves by %i', async (name, step, order) => {
  const { host, library } = await openLibrary();
  await library.moveGroup(idOf(name), step);
  expect(host.requests.find(({ operation }) => operation === 'agents.groups.save')?.input).toEqual({
    expectedRevision: 3,
    change: { action: 'reorder', groupIds: order.map(idOf) },
  });
});

test('whoever looks at a group that somebody else deletes sees the agents without one', async () => {
  const { host, library } = await openLibrary();
  library.show({ view: `group:${idOf('two')}`, query: 'report' });
  host.answers['agents.groups.list'] = () => ({ revision: 4, groups: groups.groups.slice(0, 1) });
  host.send('onAgentStateChanged', { workspaceDirectory: null, agentId: 'dar-idovad', kind: 'changed' });
  await expect.poll(() => library.view.state).toMatchObject({ view: 'ungrouped', query: 'report' });
});

test('groups that make no sense are not shown', async () => {
  const { host, library } = await openLibrary();
  host.answers['agents.groups.list'] = () => ({ revision: 4, groups: [{ id: 'none', name: '' }] });
  await library.reloadGroups();
  expect(library.state).toMatchObject({ groups, groupsError: 'Cannot read Agent groups. Reload and retry.' });
});
