import { execFileSync } from 'node:child_process';
import { symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { noConnections } from '../connections/connections.fixture.js';
import type { Connections } from '../connections/service.js';
import { emptyResourceSelection } from '../contracts/agents/resource-selection.js';
import { AgentConfigurations } from './agent-configurations.js';
import { emptyLibrary } from './resources/global-resources.fixture.js';
import type { AgentStore } from './store/agent-store.js';
import { openTestWorkspace } from './workspace.fixture.js';

const id = (digit: number) => `00000000-0000-4000-8000-00000000000${digit}`;
const accounts = [
  { id: id(1), connectorId: 'mail' },
  { id: id(2), connectorId: 'sql' },
].map((account) => ({ ...account, label: '', auth: 'authorized' as const, enabled: true, revision: 1 }));
const connections: Connections = {
  ...noConnections,
  list: () => accounts,
  connectors: () => ['mail', 'sql'].map((id) => ({ id, label: id, capabilities: [{ id: 'read' }] })),
  inspect: (connectionId) => {
    const account = accounts.find(({ id }) => id === connectionId) ?? noConnections.inspect(connectionId);
    return account as ReturnType<Connections['inspect']>;
  },
};
const binding = (digit: number, capability = 'read') => ({ connectionId: id(digit), capabilities: [capability] });
const selecting = (...connections: ReturnType<typeof binding>[]) => ({ ...emptyResourceSelection(), connections });

let root: string;
let agents: AgentStore;
let configurations: AgentConfigurations;
const fill = vi.fn();
beforeEach(async () => {
  ({ root, agents } = await openTestWorkspace());
  fill.mockReset();
  const plugins = { inventory: async () => [{ id: id(8), path: root, enabled: true, source: root, isShipped: false }] };
  configurations = new AgentConfigurations({ agents, connections, library: emptyLibrary, plugins, icons: { fill } });
});

test.each<[Parameters<AgentConfigurations['create']>[0], string | undefined, string[], string]>([
  [
    { name: 'A', connections: [binding(1, 'send')], enabledConnectors: ['x'] },
    undefined,
    ['connections.0', 'enabledConnectors.0'],
    'Choose an existing connection',
  ],
  [{ name: 'A', connections: [binding(3)] }, 'a', ['connections.0'], 'Connection is not available.'],
  [{ name: 'A' }, undefined, ['idempotencyKey'], 'Agent creation requires'],
  [{ name: 'A', resourceSelection: selecting(binding(3)) }, 'a', ['resourceSelection'], 'Connection is not available.'],
  [
    { name: 'A', resourceSelection: { ...selecting(), plugins: [id(9)] } },
    'a',
    ['resourceSelection'],
    'Choose an installed',
  ],
  [
    { name: 'A', resourceSelection: { ...selecting(), skills: [{ id: id(9), version: '0'.repeat(64) }] } },
    'a',
    ['resourceSelection'],
    'Skill not found.',
  ],
])('refuses %j before anything is saved', async (request, key, fields, detail) => {
  await expect(configurations.create(request, key)).rejects.toMatchObject({
    fields,
    detail: expect.stringContaining(detail),
  });
  expect(await agents.list()).toHaveLength(6);
});

test('accounts and connectors follow each other', async () => {
  const created = await configurations.create(
    { name: 'A', enabledConnectors: ['sql'], resourceSelection: selecting(binding(1)) },
    'a',
  );
  expect(created.enabledConnectors).toEqual(['mail']);
  const update = (expectedRevision: number, patch: Parameters<AgentConfigurations['update']>[0]['patch']) =>
    configurations.update({ agentId: created.id, expectedRevision, patch });

  const both = await update(1, { resourceSelection: selecting(binding(1), binding(2)), enabledConnectors: [] });
  expect(both.enabledConnectors).toEqual(['mail', 'sql']);
  const one = await update(2, { enabledConnectors: ['sql'] });
  expect(one.resourceSelection?.connections).toEqual([binding(2)]);
  const none = await update(3, { connections: [binding(1)] });
  expect(none.resourceSelection?.connections).toEqual([]);
});

test('an agent whose connectors wait for their service can be changed', async () => {
  const { id: agentId, revision, enabledConnectors } = await agents.get('knowledge-curator');
  expect(enabledConnectors).toContain('google-workspace'); // unknown until the user registers with Google
  const update = (...connectors: string[]) =>
    configurations.update({
      agentId,
      expectedRevision: revision,
      patch: { enabledConnectors: [...enabledConnectors, ...connectors], resourceSelection: selecting(binding(1)) },
    });
  await expect(update('x')).rejects.toMatchObject({ fields: [`enabledConnectors.${enabledConnectors.length}`] });
  expect((await update('mail')).resourceSelection?.connections).toEqual([binding(1)]);
});

test('an agent has the tools of the skills that it is given', async () => {
  const { id, resourceSelection } = await configurations.create(
    { name: 'A', bundledSkills: ['query-site-history'] },
    'a',
  );
  expect(resourceSelection?.tools).toContain('site_history_overview');
  const update = (expectedRevision: number, bundledSkills: 'query-site-history'[]) =>
    configurations.update({ agentId: id, expectedRevision, patch: { bundledSkills } });
  expect((await update(1, [])).resourceSelection?.tools).not.toContain('site_history_overview');
  expect((await update(2, ['query-site-history'])).resourceSelection).toEqual(resourceSelection);

  const chosen = { ...emptyResourceSelection(), bundledSkills: [] }; // as the window saves it
  await configurations.update({ agentId: id, expectedRevision: 3, patch: { resourceSelection: chosen } });
  expect((await update(4, ['query-site-history'])).resourceSelection).toMatchObject({
    bundledSkills: ['query-site-history'],
    tools: resourceSelection?.tools,
  });
});

test('an icon is looked for when there is new work to judge, and no account data went into it', async () => {
  const created = await configurations.create({ name: 'A' }, 'a');
  await configurations.create({ name: 'B' }, 'b', [binding(1)]);
  const update = (expectedRevision: number, patch: object) =>
    configurations.update({ agentId: created.id, expectedRevision, patch });
  await update(1, { new: true });
  expect(fill).toHaveBeenCalledExactlyOnceWith(created);
  expect(fill).toHaveBeenLastCalledWith(await update(2, { purpose: '' }));
});

test('a proposal is judged without being saved, however much is wrong with it', async () => {
  execFileSync('mkfifo', [join(root, 'pipe')]);
  await symlink('nowhere', join(root, 'broken'));
  await writeFile(join(root, 'file'), '');
  const inputs = ['relative', ...['file', 'pipe', 'broken', '.'].map((name) => join(root, name))];
  const { valid, errors } = await configurations.validate({ name: 'A', inputs, enabledConnectors: ['x'] });
  expect([valid, errors.map(({ field }) => field)]).toEqual([false, ['inputs.2', 'inputs.3', 'enabledConnectors.0']]);
  expect(await configurations.validate({ name: 'A', inputs: inputs.slice(0, 2) })).toMatchObject({ valid: true });

  expect((await configurations.validate({})).errors).toMatchObject([{ field: 'name' }]);
  for (const nonsense of [null, { name: 'A', inputs: Array(10_000).fill(1) }, { ['x'.repeat(30_000)]: 1 }]) {
    const reply = await configurations.validate(nonsense);
    expect(reply.valid).toBe(false);
    expect(JSON.stringify(reply).length).toBeLessThan(20_000);
  }
});
