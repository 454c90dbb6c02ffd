import { createHash, randomUUID } from 'node:crypto';
import { cp, mkdir, readdir, readFile, rename, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { AgentStore } from './agent-store.js';

let root: string;
let store: AgentStore;
beforeEach(async () => {
  ({ root, agents: store } = await openTestWorkspace());
});

const open = () => new AgentStore(() => root);
const refused = (code: string, message?: string) => expect.objectContaining({ code, ...(message && { message }) });
const savedRegistry = () => readFile(join(root, '.ruravo', 'agents.json'), 'utf8');

test('twenty identical creations at once make one agent, with its files, and the key stays known', async () => {
  const agents = await Promise.all(
    Array.from({ length: 20 }, () => store.create({ name: ' Résumé Bot ', instructions: 'Be brief.' }, '__proto__')),
  );
  expect(new Set(agents).size).toBe(1);
  const [agent] = agents;
  if (!agent) throw new Error('no agent');
  expect(agent).toMatchObject({ name: 'Résumé Bot', ownership: 'user', revision: 1, codemode: true, icon: null });
  expect(basename(agent.directory)).toBe(`Re-sume-Bot-${agent.id}`);
  expect((await readdir(agent.directory, { recursive: true })).sort()).toEqual(
    ['.ruravo', '.ruravo/executions', '.ruravo/sessions', 'AGENTS.md', 'scripts', 'skills', 'work'].sort(),
  );
  expect(await readFile(join(agent.directory, 'AGENTS.md'), 'utf8')).toBe('Be brief.');
  expect((await stat(agent.directory)).mode & 0o777).toBe(0o700);
  expect(await store.list()).toHaveLength(SYSTEM_AGENT_IDS.length + 1);

  await store.update({ agentId: agent.id, expectedRevision: 1, patch: { name: 'Editor' } });
  const repeated = {
    name: 'Résumé Bot',
    instructions: 'Be brief.',
    ontologyAccess: 'read' as const,
    bundledSkills: [],
  };
  expect(await open().create(repeated, '__proto__')).toMatchObject({ id: agent.id, name: 'Editor', revision: 2 });
  const others = [
    { ...repeated, purpose: 'x' },
    { ...repeated, resourceSelection: emptyResourceSelection() },
  ];
  for (const other of others) {
    await expect(store.create(other, '__proto__')).rejects.toEqual(
      refused('AGENT_CONFLICT', 'This request key was used with different content.'),
    );
  }
  await store.delete({ agentId: agent.id, expectedRevision: 2, confirm: true });
  await expect(store.create(repeated, '__proto__')).rejects.toEqual(refused('AGENT_NOT_FOUND'));
});

test.each([
  ['constructor', 'constructor'],
  ['每日報告', 'agent'],
  ['📊 Sales ', 'Sales'],
  ['é'.repeat(80), 'e-'.repeat(23).slice(0, 45)],
  ['a'.repeat(60), 'a'.repeat(45)],
  ['../../etc', 'etc'],
])('an agent named %s has a folder of its own', async (name, slug) => {
  const agent = await store.create({ name }, name);
  expect(agent.directory).toBe(join(root, 'agents', `${slug}-${agent.id}`));
  expect(await open().get(agent.id)).toEqual(agent);
});

test('of ten updates at one revision one wins and nine are told why', async () => {
  const { id } = await store.create({ name: 'Report' }, 'report');
  const updates = Array.from({ length: 10 }, (_, i) =>
    store.update({ agentId: id, expectedRevision: 1, patch: { purpose: `${i}` } }),
  );
  const results = await Promise.allSettled(updates);
  expect(results.filter(({ status }) => status === 'fulfilled')).toHaveLength(1);
  for (const result of results.slice(1)) {
    expect(result).toMatchObject({
      reason: refused('AGENT_CONFLICT', 'Agent changed. Inspect its current revision before retrying.'),
    });
  }
  expect(await store.get(id)).toMatchObject({ revision: 2, purpose: '0' });
  await store.archive({ agentId: id, expectedRevision: 2, archived: true });
  // Whoever reads it in pages may go on after a restart.
  expect(JSON.stringify(await open().get(id))).toBe(JSON.stringify(await store.get(id)));
});

test('a renamed agent keeps the form of its record, which earlier versions read, and loses the field that it had once', async () => {
  const agent = await store.create({ name: 'Bot' }, 'bot');
  const renamed = await store.update({ agentId: agent.id, expectedRevision: 1, patch: { name: 'Editor' } });
  expect(Object.keys(renamed)).toEqual(Object.keys(agent));
  const withField = (await savedRegistry()).replace('"name": "Editor",', `"name": "Editor", "namedAt": "",`);
  await writeFile(join(root, '.ruravo', 'agents.json'), withField);
  expect(await open().list()).toContainEqual(renamed);
});

test('a system agent takes the settings of its user, and nothing else', async () => {
  const update = (patch: object) => store.update({ agentId: 'dar-idovad', expectedRevision: 1, patch });
  await expect(update({ tier: 'low', name: 'Mine' })).rejects.toEqual(refused('AGENT_PROTECTED'));
  expect(await update({ tier: 'low', name: undefined })).toMatchObject({ tier: 'low', revision: 2 });
  const change = { agentId: 'dar-idovad', expectedRevision: 2 };
  for (const attempt of [
    () => store.delete({ ...change, confirm: true }),
    () => store.archive({ ...change, archived: true }),
    () => store.setIcon('dar-idovad', 2, 'emoji:📊', false),
    () => store.access('dar-idovad', { expectedRevision: 2, mutableDefinition: true }, () => 'changed'),
  ]) {
    await expect(attempt()).rejects.toEqual(refused('AGENT_PROTECTED'));
  }
});

test('an approval ends with the accounts and the model that it was given for', async () => {
  const connectionId = randomUUID();
  const connections = [{ connectionId, capabilities: ['gmail.read'] }];
  const { id, directory } = await store.create({ name: 'Mail', connections }, 'mail');
  const consent = {
    id: randomUUID(),
    policyVersion: 1 as const,
    approvedAt: new Date().toISOString(),
    destination: { provider: 'openai', model: 'm', api: 'a', baseUrl: 'https://example.com' },
    bindings: connections,
    authorizations: [{ connectionId, generation: 1 }],
  };
  await expect(store.setConnectionConsent(id, 1, consent, '/elsewhere')).rejects.toEqual(refused('AGENT_CONFLICT'));
  await store.setConnectionConsent(id, 1, consent, directory);
  const renamed = await store.update({ agentId: id, expectedRevision: 2, patch: { purpose: 'Read mail' } });
  expect(renamed.connectionConsent).toEqual(consent);
  const cheaper = await store.update({ agentId: id, expectedRevision: 3, patch: { tier: 'low' } });
  expect(cheaper.connectionConsent).toBeNull();
});

test('icons and sources leave the revision alone; a late icon changes nothing', async () => {
  const agent = await store.create({ name: 'Report' }, 'report');
  expect(await store.setIcon(agent.id, 1, 'emoji:📊', true)).toEqual({ ...agent, icon: 'emoji:📊' });
  expect(await store.setIcon(agent.id, 1, 'emoji:📈', true)).toBeNull();
  expect(await store.setIcon(agent.id, 2, 'emoji:📈', false)).toBeNull();

  const sources = [{ connectionId: randomUUID(), capabilities: ['b', 'a'] }];
  const traced = await store.recordResourceSources(agent.id, agent.directory, sources);
  expect(traced).toMatchObject({ revision: 1, connectionSources: [{ capabilities: ['a', 'b'] }] });
  const before = await stat(join(root, '.ruravo', 'agents.json'));
  expect(await store.recordResourceSources(agent.id, agent.directory, sources)).toBe(traced);
  expect((await stat(join(root, '.ruravo', 'agents.json'))).ino).toBe(before.ino);
});

test('a removed account leaves all its agents, or none when one has changed', async () => {
  const connectionId = randomUUID();
  const connections = [{ connectionId, capabilities: ['mail.read'] }];
  const resourceSelection = { ...emptyResourceSelection(), connections };
  const old = await store.create({ name: 'Old', connections, enabledConnectors: ['mail', 'sql'] }, 'old');
  const selecting = await store.create({ name: 'New', resourceSelection, enabledConnectors: ['mail'] }, 'new');
  const affected = [
    { id: old.id, revision: 1, removeConnector: true },
    { id: selecting.id, revision: 2, removeConnector: false },
  ];
  await expect(store.detachConnection(connectionId, 'mail', affected)).rejects.toEqual(refused('AGENT_CONFLICT'));
  expect(await store.get(old.id)).toBe(old);

  await store.detachConnection(
    connectionId,
    'mail',
    affected.map((agent) => ({ ...agent, revision: 1 })),
  );
  const requirement = { sourceConnectionId: connectionId, connectorId: 'mail', capabilities: ['mail.read'] };
  expect(await store.get(old.id)).toMatchObject({ revision: 2, connections: [], enabledConnectors: ['sql'] });
  expect(await store.get(selecting.id)).toMatchObject({
    enabledConnectors: ['mail'],
    resourceSelection: { connections: [] },
    connectionRequirements: [requirement],
  });
});

test('an action holds the queue, saves its record, and cannot wait for the store', async () => {
  const { id } = await store.create({ name: 'Report' }, 'report');
  const log: string[] = [];
  const first = store.access(id, {}, async (agent, commit) => {
    await expect(store.get(id)).rejects.toThrow('cannot wait for the same queue');
    await expect(commit({ ...agent, directory: join(root, 'agents', 'other') })).rejects.toEqual(
      refused('AGENT_INVALID', 'Agent identity cannot change.'),
    );
    await commit({ ...agent, revision: 2, harnessResources: { 'AGENTS.md': 'Better.' } });
    log.push('saved');
  });
  const second = store.access(id, { expectedRevision: 2 }, (agent) =>
    log.push(agent.harnessResources?.['AGENTS.md'] ?? ''),
  );
  await Promise.all([first, second]);
  expect(log).toEqual(['saved', 'Better.']);
  await expect(store.access(id, { expectedRevision: 1 }, () => 1)).rejects.toEqual(
    refused('AGENT_CONFLICT', 'Agent configuration changed.'),
  );
  await expect(store.access(id, { expectedRevision: 2, mutableDefinition: true }, () => 1)).rejects.toMatchObject({
    message: expect.stringContaining('This Agent uses versioned resources.'),
  });
});

test('a call stays in the workspace that was selected when it was made', async () => {
  const other = join(root, 'other');
  let selected = root;
  const moving = new AgentStore(() => selected);
  await moving.bootstrap(other);
  const here = moving.create({ name: 'Here' }, 'a');
  selected = other;
  const there = moving.create({ name: 'There' }, 'a');
  expect((await here).directory).toContain(join(root, 'agents', 'Here'));
  expect((await there).directory).toContain(join(other, 'agents', 'There'));
});

test('a workspace goes on at another place, and only a single strange folder is a fault', async () => {
  const inputs = [join(root, 'notes'), '/elsewhere/notes'];
  const coding = { projectDirectory: join(root, 'project'), packages: ['npm:tools'], skills: [join(root, 'skill')] };
  const { id, directory } = await store.create({ name: 'Report', inputs, coding }, 'report');
  const moved = join(root, 'moved');
  for (const name of ['.ruravo', 'agents']) await cp(join(root, name), join(moved, name), { recursive: true });
  const there = new AgentStore(() => moved);
  await there.bootstrap();
  expect(await there.get(id)).toMatchObject({
    directory: join(moved, 'agents', basename(directory)),
    inputs: [join(moved, 'notes'), '/elsewhere/notes'],
    coding: { projectDirectory: join(moved, 'project'), packages: ['npm:tools'], skills: [join(moved, 'skill')] },
  });
  await there.archive({ agentId: id, expectedRevision: 1, archived: true });
  const file = join(moved, '.ruravo', 'agents.json');
  const saved = await readFile(file, 'utf8');
  expect(saved).not.toContain(`"${root}/agents`);
  await writeFile(file, saved.replace(`${moved}/agents/Report`, '/strange/agents/Report'));
  await expect(there.list()).rejects.toEqual(refused('AGENT_STORAGE_FAILED'));
});

test('a registry that is away for a moment is not replaced', async () => {
  const { id } = await store.create({ name: 'Report' }, 'report');
  const file = join(root, '.ruravo', 'agents.json');
  await rename(file, `${file}.away`);
  for (const attempt of [
    () => store.create({ name: 'Other' }, 'other'),
    () => store.saveGroup({ expectedRevision: 0, change: { action: 'create', name: 'Daily' } }),
  ]) {
    await expect(attempt()).rejects.toEqual(refused('AGENT_STORAGE_FAILED'));
  }
  await store.detachConnection(randomUUID(), 'gmail', []);
  await store.initializeResourceSelections([], []);
  expect(await readdir(join(root, '.ruravo'))).toEqual(['agents.json.away']);
  await rename(`${file}.away`, file);
  expect(await store.get(id)).toMatchObject({ name: 'Report' });
});

test('a creation that fails leaves nothing behind', async () => {
  const imported = {
    fingerprint: 'f',
    prepare: async ({ directory }: { directory: string }) => {
      await writeFile(join(directory, 'skills', 'half.md'), '');
      await mkdir(directory);
      return {};
    },
  };
  const before = await readdir(join(root, 'agents'));
  await expect(store.create({ name: 'Import' }, 'import', { imported })).rejects.toMatchObject({ code: 'EEXIST' });
  expect(await readdir(join(root, 'agents'))).toEqual(before);
  expect(JSON.parse(await savedRegistry())).toMatchObject({ creating: [], receipts: {} });
});

test('an import brings its own fields, and its file counts when it is repeated', async () => {
  const imported = (fingerprint: string) => ({ fingerprint, prepare: async () => ({ icon: 'emoji:📦' }) });
  const agent = await store.create({ name: 'Import' }, 'import', { imported: imported('a') });
  expect(agent.icon).toBe('emoji:📦');
  expect(await store.create({ name: 'Import' }, 'import', { imported: imported('a') })).toBe(agent);
  await expect(store.create({ name: 'Import' }, 'import', { imported: imported('b') })).rejects.toEqual(
    refused('AGENT_CONFLICT'),
  );
});

test('receipts stay valid, also those from when agents had Bash by default', async () => {
  const agent = await store.create({ name: 'Report' }, 'report');
  const registry = JSON.parse(await savedRegistry());
  for (const bash of [false, true]) {
    const content = `{"name":"Report","purpose":"","tier":null,"new":false,"bash":${bash},"defaultTask":"","inputs":[],"outputRules":"","instructions":""}`;
    registry.receipts.report.digest = createHash('sha256').update(content).digest('hex');
    await writeFile(join(root, '.ruravo', 'agents.json'), JSON.stringify(registry));
    expect(await store.create({ name: 'Report' }, 'report')).toEqual(agent);
  }
  await expect(store.create({ name: 'Report', bash: false }, 'report')).rejects.toEqual(refused('AGENT_CONFLICT'));
});

test('deleting takes the files, also those that were already taken by hand', async () => {
  const [first, second] = await Promise.all(['a', 'b'].map((name) => store.create({ name }, name)));
  if (!first || !second) throw new Error('no agents');
  await writeFile(join(root, 'mine.txt'), 'mine');
  await symlink(join(root, 'mine.txt'), join(first.directory, 'work', 'link'));
  await rm(second.directory, { recursive: true });
  const deletions = [first, first, second].map(({ id }) =>
    store.delete({ agentId: id, expectedRevision: 1, confirm: true }),
  );
  expect(await Promise.all(deletions)).toMatchObject([{ deleted: true }, { deleted: true }, { deleted: true }]);
  expect(await store.list()).toHaveLength(SYSTEM_AGENT_IDS.length);
  expect(await readdir(join(root, 'agents'))).toHaveLength(SYSTEM_AGENT_IDS.length);
  expect(await readFile(join(root, 'mine.txt'), 'utf8')).toBe('mine');
});

test('nobody takes agents for removed while their folders stand or the registry is away', async () => {
  const agent = await store.create({ name: 'Report' }, 'report');
  const unknown = randomUUID();
  await mkdir(join(root, 'agents', `Old-${unknown}`));
  expect(await store.retainedIds()).toEqual(new Set([...SYSTEM_AGENT_IDS, agent.id, unknown]));
  await rename(join(root, '.ruravo', 'agents.json'), join(root, 'away.json'));
  expect(await store.list()).toEqual([]);
  expect(await store.retainedIds()).toBeUndefined();
  const files = await readdir(root, { recursive: true });
  await store.initializeResourceSelections([], []);
  await expect(open().bootstrap()).rejects.toEqual(refused('AGENT_STORAGE_FAILED'));
  expect(await readdir(root, { recursive: true })).toEqual(files);
  await rename(join(root, 'away.json'), join(root, '.ruravo', 'agents.json'));
  expect(await store.get(agent.id)).toEqual(agent);
});
