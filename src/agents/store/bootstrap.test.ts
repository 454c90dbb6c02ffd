/*
 * Runs the agent store's start against a real temporary folder and checks what ends up on disk as
 * well as what the calls return. Tests first bring up a sound workspace, then change its registry
 * or folders behind the store's back, and start again through another store to see what is
 * repaired, kept or refused. The helpers share one root path that is replaced before each test,
 * and registry contents are read and edited as plain JSON, around the store's own checks.
 */
import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, rmdir, stat, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { SYSTEM_AGENT_IDS } from '../../contracts/agents/agent.js';
import {
  DEFAULT_AGENT_TOOLS,
  emptyResourceSelection,
  HISTORY_RESOURCE_TOOLS,
} from '../../contracts/agents/resource-selection.js';
import { JsonStore } from '../../kernel/json-store.js';
import { builtinResources } from '../built-in-texts.js';
import { AgentStore } from './agent-store.js';

/**
 * Set anew before each test, and undefined while the module loads. The helpers read it when
 * called, so a table row that needs a path has to build it inside its function.
 */
let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'agents-'));
});
afterEach(() => rm(root, { recursive: true }));

/**
 * Another store stands for a restart: it has no instance state from the one before, so what it
 * knows has to come from disk.
 */
const open = () => new AgentStore(() => root);
const path = (...parts: string[]) => join(root, ...parts);
const registryPath = () => path('.ruravo', 'agents.json');
/**
 * Reads the file itself and not through a store, so the tests see what was really written, even
 * when a store would refuse it.
 */
const saved = async () => JSON.parse(await readFile(registryPath(), 'utf8'));

/** Edits the registry as a person would. */
async function edit(change: (registry: Awaited<ReturnType<typeof saved>>) => void): Promise<void> {
  // The parsed value is changed in place and the callback's result is ignored, so one-line
  // callbacks with push or delete work. No revision is raised unless the callback does it.
  const registry = await saved();
  change(registry);
  await writeFile(registryPath(), JSON.stringify(registry));
}

test('a new workspace gets the six agents, and a second start changes nothing', async () => {
  const agents = await open().bootstrap();
  // Order counts here, and later tests rely on it when they pick agents by position.
  expect(agents.map(({ id }) => id)).toEqual(SYSTEM_AGENT_IDS);
  for (const agent of agents) {
    expect(agent).toMatchObject({ revision: 1, definitionVersion: 35, tier: 'high', ownership: 'system' });
    expect(agent).toMatchObject({
      directory: path('agents', `${agent.id}-system`),
      codemode: agent.id !== 'dar-idovad',
    });
    // Only two of the six also get the history tools, placed after the default ones. The
    // comparison is exact, so an extra or reordered tool fails.
    const history = ['network-query', 'daily-manager'].includes(agent.id) ? HISTORY_RESOURCE_TOOLS : [];
    expect(agent.resourceSelection).toEqual({
      ...emptyResourceSelection(),
      tools: [...DEFAULT_AGENT_TOOLS, ...history],
    });
  }
  expect(await saved()).toMatchObject({ version: 1, codemodeDefaultsVersion: 1, creating: [], receipts: {} });
  // This field appears only once initializeResourceSelections has run, so its absence tells that
  // the selections have not been settled yet.
  expect(Object.keys(await saved())).not.toContain('resourceSelectionVersion');
  // The inode shows whether the file was replaced. Comparing contents would miss a rewrite that
  // puts a new file with the same text in its place.
  const { ino } = await stat(registryPath());
  expect(await open().bootstrap()).toEqual(agents);
  expect((await stat(registryPath())).ino).toBe(ino);
});

test("the assistant's texts come back at every start, the user's decisions stay", async () => {
  await open().bootstrap();
  const file = (name: string) => path('agents', 'dar-idovad-system', name);
  expect(await readFile(file('work/DECISIONS.md'), 'utf8')).toMatch(/^# User decisions\n\nExplicit .*\n$/);
  // Three changes before the next start: the user's own decisions, an edited built-in text and a
  // removed folder. Only the first may survive.
  await writeFile(file('work/DECISIONS.md'), 'Mine.');
  await writeFile(file('AGENTS.md'), 'Edited.');
  await rm(file('docs'), { recursive: true });
  await open().bootstrap();
  for (const [name, text] of builtinResources('dar-idovad') ?? [])
    expect(await readFile(file(name), 'utf8')).toBe(text);
  expect(await readFile(file('work/DECISIONS.md'), 'utf8')).toBe('Mine.');
});

/** Version control keeps no empty folders. */
async function removeEmptyFolders(folder: string): Promise<void> {
  // Children go first, because a folder that holds only empty folders becomes empty itself only
  // after they are gone.
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    if (entry.isDirectory()) await removeEmptyFolders(join(folder, entry.name));
  }
  // The folder is read again, since the first listing still names the children just removed.
  if ((await readdir(folder)).length === 0) await rmdir(folder);
}

test('a workspace that comes back without its empty folders works', async () => {
  await open().bootstrap();
  const agent = await open().create({ name: 'Report', instructions: 'Be brief.' }, 'report');
  await removeEmptyFolders(root);
  // Of seven agents only two still have a folder: the assistant with its texts, and the report
  // with the instructions it was given.
  expect(await readdir(path('agents'))).toHaveLength(2);
  expect(await readdir(agent.directory)).toEqual(['AGENTS.md']);
  const store = open();
  await store.bootstrap();
  // Getting each agent by id also checks its folder, which listing alone would not show.
  for (const { id } of await store.list()) expect(await store.get(id)).toMatchObject({ id });

  // Losing the whole parent folder is a different case from losing empty ones: the start is
  // refused and does not make the folder again.
  await rm(path('agents'), { recursive: true });
  await expect(open().bootstrap()).rejects.toMatchObject({ code: 'AGENT_STORAGE_FAILED' });
  expect(await readdir(root)).toEqual(['.ruravo']);
});

test('an upgrade brings back what is fixed and keeps what the user chose', async () => {
  await open().bootstrap();
  const chosen = { tier: 'low', enabledConnectors: ['sql'], bash: true, favorite: true };
  await edit((registry) => {
    // Positions 0 and 3 are the assistant and the daily agent, in the registry as in the result
    // below.
    const [assistant, , , daily] = registry.agents;
    Object.assign(assistant, {
      definitionVersion: null,
      tier: null,
      purpose: 'Help users inspect and manage vopras through its application operations.',
    });
    // An older definition, 13, with its old texts, together with four settings the user made. The
    // upgrade has to tell the two apart.
    Object.assign(daily, chosen, {
      definitionVersion: 13,
      bundledSkills: [],
      name: '每日總管',
      purpose:
        'Review script-collected network history, retain important timestamped evidence and publish daily findings.',
      defaultTask:
        'Review available saved device snapshots and syslog evidence. Preserve chronology and unknown states; publish a daily report with script coverage and explicit evidence gaps.',
    });
    // A seventh record that copies the daily agent, its system ownership included, under an id
    // that is not among the six.
    registry.agents.push({ ...daily, id: 'improve-agent', directory: path('agents', 'improve-agent-system') });
  });
  const [assistant, , , daily, ...others] = await open().bootstrap();
  expect(assistant).toMatchObject({
    revision: 2,
    definitionVersion: 35,
    tier: 'high',
    purpose: expect.stringContaining('application features'),
  });
  // However many fields differ, the upgrade counts as one change: revision 1 becomes 2.
  expect(daily).toMatchObject({ ...chosen, revision: 2, definitionVersion: 35, name: '每日網路巡檢' });
  expect(daily?.bundledSkills).toEqual(['query-site-history', 'use-torvek']);
  // Two agents remain after the first four, so the added seventh is not given back. Both were up
  // to date and keep revision 1.
  expect(others.map(({ revision }) => revision)).toEqual([1, 1]);
});

test('code mode is switched on once; a later choice stays', async () => {
  const store = open();
  await store.bootstrap();
  const { id } = await store.create({ name: 'Report', codemode: false }, 'report');
  // Without this mark the registry looks like one in which the default was never applied, so the
  // next start applies it to every agent.
  await edit((registry) => delete registry.codemodeDefaultsVersion);
  await open().bootstrap();
  expect(await store.get(id)).toMatchObject({ codemode: true, revision: 2 });
  // This raises revision 2 to 3. The mark is back by now, so the following start leaves both the
  // choice and the revision alone.
  await store.update({ agentId: id, expectedRevision: 2, patch: { codemode: false } });
  await open().bootstrap();
  expect(await store.get(id)).toMatchObject({ codemode: false, revision: 3 });
});

test('agents without a selection get what they could use, and a backup is kept', async () => {
  const [mail, sql, gone, plugin] = Array.from({ length: 4 }, () => randomUUID());
  const available = [
    { connectionId: `${mail}`, connectorId: 'mail', capabilities: ['mail.read', 'mail.send'] },
    { connectionId: `${sql}`, connectorId: 'sql', capabilities: ['sql.read'] },
  ];
  const store = open();
  await store.bootstrap();
  // A saved binding has no connectorId, so it is dropped from what is available.
  const all = available.map(({ connectionId, capabilities }) => ({ connectionId, capabilities }));
  const assigned = [{ connectionId: `${mail}`, capabilities: ['mail.read'] }];
  // Only mail is enabled, which decides below which of the available connections an agent gets.
  const settings = { enabledConnectors: ['mail'] };
  const free = await store.create({ ...settings, name: 'Free' }, 'free');
  const bound = await store.create({ ...settings, name: 'Bound', connections: assigned }, 'bound');
  // Three bindings: mail, sql, and one that is no longer available.
  const connections = [...all, { connectionId: `${gone}`, capabilities: ['x'] }];
  const chosen = await store.create(
    { ...settings, name: 'Chosen', resourceSelection: { ...emptyResourceSelection(), connections } },
    'chosen',
  );
  await edit((registry) => {
    for (const agent of registry.agents) if ([free.id, bound.id].includes(agent.id)) delete agent.resourceSelection;
  });
  // Taken after the edit, because the backup has to match the registry as it stood right before
  // the selections were filled in.
  const before = await saved();

  // Two calls at once must have the effect of one. A second pass would show as revision 3 on the
  // chosen agent, or as a backup of the already changed registry.
  await Promise.all([1, 2].map(() => store.initializeResourceSelections([`${plugin}`], available)));
  expect((await store.get(free.id)).resourceSelection).toEqual({
    ...emptyResourceSelection(),
    plugins: [plugin],
    connections: [all[0]],
  });
  // An assigned connection keeps its narrower rights: mail.read stays alone although mail.send is
  // available too.
  expect((await store.get(bound.id)).resourceSelection?.connections).toEqual(assigned);
  // Sql goes because its connector is not enabled. The unavailable binding stays, since its
  // connector cannot be looked up.
  expect(await store.get(chosen.id)).toMatchObject({
    revision: 2,
    resourceSelection: { connections: [all[0], connections[2]] },
  });
  expect(await saved()).toMatchObject({ resourceSelectionVersion: 2 });
  const backup = await readFile(path('.ruravo', 'agents.before-resource-selection-v2.json'), 'utf8');
  expect(JSON.parse(backup)).toEqual(before);
});

type Edit = Parameters<typeof edit>[0];
// Each row spoils a sound registry in one way. Agents 0 to 5 are the system's and 6 is the user's
// report. Version 36 is one above the current 35, and the trailing slash checks that two spellings
// of one folder count as the same.
test.each<[string, Edit]>([
  ['a foreign field', (registry) => Object.assign(registry, { more: 1 })],
  ['the name of a system agent', ({ agents }) => Object.assign(agents[3], { name: '每日總管', definitionVersion: 20 })],
  ['output rules of a system agent', ({ agents }) => Object.assign(agents[0], { outputRules: 'x' })],
  ['a newer definition', ({ agents }) => Object.assign(agents[0], { definitionVersion: 36 })],
  ['a directory elsewhere', ({ agents }) => Object.assign(agents[6], { directory: path('mine') })],
  ['a directory too deep', ({ agents }) => Object.assign(agents[6], { directory: path('agents', 'a', 'b') })],
  ['a shared directory', ({ agents }) => Object.assign(agents[6], { directory: `${agents[0].directory}/` })],
  ['an id twice', ({ agents }) => agents.push({ ...agents[6], directory: path('agents', 'other') })],
  ['a user agent that claims a version', ({ agents }) => Object.assign(agents[6], { definitionVersion: 1 })],
  ['a user agent that claims the system', ({ agents }) => Object.assign(agents[6], { ownership: 'system' })],
])('%s makes every call fail, without a byte changed, until it is repaired', async (_, damage) => {
  const store = open();
  await store.bootstrap();
  const agent = await store.create({ name: 'Report' }, 'report');
  const sound = await readFile(registryPath(), 'utf8');
  await edit(damage);
  // Read without an encoding, so the later comparison is byte for byte.
  const damaged = await readFile(registryPath());
  const files = await readdir(root, { recursive: true });
  // Wrapped in functions so that each call starts only when its turn comes. Started together, the
  // later ones could reject before anything awaits them.
  const calls = [
    () => open().bootstrap(),
    () => store.list(),
    () => store.get(agent.id),
    () => store.create({ name: 'New' }, 'new'),
    () => store.update({ agentId: agent.id, expectedRevision: 1, patch: { bash: true } }),
    () => store.delete({ agentId: agent.id, expectedRevision: 1, confirm: true }),
    () => store.saveGroup({ expectedRevision: 0, change: { action: 'create', name: 'New' } }),
  ];
  const message = 'Invalid Agent registry; repair it before continuing. No data was overwritten.';
  for (const call of calls) await expect(call()).rejects.toMatchObject({ code: 'AGENT_STORAGE_FAILED', message });
  expect(await readFile(registryPath())).toEqual(damaged);
  // The recursive listing also catches a staged file or a new folder left by a refused call.
  expect(await readdir(root, { recursive: true })).toEqual(files);
  // The same store works again once the text is back, so a failure must not be remembered.
  await writeFile(registryPath(), sound);
  expect(await store.get(agent.id)).toEqual(agent);
});

test('links in the place of the registry or of a folder are refused', async () => {
  const store = open();
  await store.bootstrap();
  const agent = await store.create({ name: 'Report' }, 'report');
  await rm(agent.directory, { recursive: true });
  // The target has a .ruravo folder of its own, so it would pass for an agent's folder if the link
  // were followed.
  await mkdir(path('mine', '.ruravo'), { recursive: true });
  await symlink(path('mine'), agent.directory);
  const linked = { code: 'AGENT_INVALID', message: 'Managed Agent directories must not be symbolic links.' };
  await expect(store.get(agent.id)).rejects.toMatchObject(linked);
  await expect(store.delete({ agentId: agent.id, expectedRevision: 1, confirm: true })).rejects.toMatchObject(linked);
  // The refused deletion must not have reached through the link.
  expect(await readdir(path('mine'))).toEqual(['.ruravo']);
  await rm(registryPath());
  await symlink(path('mine'), registryPath());
  await expect(store.list()).rejects.toMatchObject({ message: 'Agent registry cannot use symbolic links.' });
});

/** What a process that dies while it makes an agent can leave, and what others may have put there. */
const token = randomUUID();
// The columns are the state, the files in the folder (undefined for no folder at all) and a part
// of the expected refusal. Without a refusal, the start is to clear up. A broken marker is
// accepted only when it lies alone; beside other files it proves nothing about who owns them.
test.each<[string, { [name: string]: string } | undefined, string | undefined]>([
  ['no folder yet', undefined, undefined],
  ['an empty folder', {}, undefined],
  ['half a marker', { '.creation-owner': token.slice(0, 9) }, undefined],
  ['a marked folder', { '.creation-owner': token, 'AGENTS.md': 'x' }, undefined],
  ['files without a marker', { 'AGENTS.md': 'x' }, 'ownership cannot be verified. Preserve and inspect this directory'],
  ['the marker of another', { '.creation-owner': randomUUID(), 'AGENTS.md': 'x' }, 'unsafe or mismatched ownership.'],
  ['half a marker among files', { '.creation-owner': '', 'AGENTS.md': 'x' }, 'unsafe or mismatched ownership.'],
])('a start after a creation that left %s', async (_, files, refusal) => {
  const store = open();
  await store.bootstrap();
  const agent = await store.create({ name: 'Report' }, 'report');
  await rm(agent.directory, { recursive: true });
  // The report is the last agent, so pop moves it from the finished ones to the pending ones, as
  // if the process had died before publishing it.
  await edit((registry) => registry.creating.push({ agent: registry.agents.pop(), token }));
  if (files) await mkdir(agent.directory);
  for (const [name, text] of Object.entries(files ?? {})) await writeFile(join(agent.directory, name), text);

  // A pending creation is not listed.
  expect(await store.list()).toHaveLength(SYSTEM_AGENT_IDS.length);
  if (refusal) {
    const refused = { code: 'AGENT_STORAGE_FAILED', message: expect.stringContaining(refusal) };
    await expect(open().bootstrap()).rejects.toMatchObject(refused);
    // Creating an unrelated agent is held up too, until the doubtful folder is dealt with.
    await expect(store.create({ name: 'New' }, 'new')).rejects.toMatchObject(refused);
    expect(await readdir(agent.directory)).toEqual(Object.keys(files ?? {}));
  } else {
    // Clearing up removes both the folder, if there is one, and the pending entry.
    await open().bootstrap();
    expect(await readdir(path('agents'))).toHaveLength(SYSTEM_AGENT_IDS.length);
    expect((await saved()).creating).toEqual([]);
  }
});

test('a start on a full disk leaves what was cut short for the next one', async () => {
  // The start reports a full disk on the console, which would clutter the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  const store = open();
  await store.bootstrap();
  const { directory } = await store.create({ name: 'Report' }, 'report');
  await writeFile(join(directory, '.creation-owner'), token);
  await edit((registry) => registry.creating.push({ agent: registry.agents.pop(), token }));
  const full = Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' });
  // Set on the prototype to reach the store's inner instance. Two calls to revise fail, and later
  // ones run the real method again.
  vi.spyOn(JsonStore.prototype, 'revise').mockRejectedValueOnce(full).mockRejectedValueOnce(full);
  expect(await open().bootstrap()).toHaveLength(SYSTEM_AGENT_IDS.length);
  // The entry has to outlive the failed start, or nothing would tell the next one what to clear
  // up.
  expect((await saved()).creating).toHaveLength(1);
  await open().bootstrap();
  expect((await saved()).creating).toEqual([]);
});

test('a start finishes a deletion whose folder is half removed, and no other', async () => {
  const store = open();
  await store.bootstrap();
  const agent = await store.create({ name: 'Report' }, 'report');
  // Part of the folder is gone while the record is still there, as when a deletion is cut short.
  await rm(join(agent.directory, '.ruravo'), { recursive: true });
  await edit((registry) => registry.deleting.push(agent.id));
  await expect(store.get(agent.id)).rejects.toMatchObject({ code: 'AGENT_CONFLICT' });
  await open().bootstrap();
  expect(await readdir(path('agents'))).toHaveLength(SYSTEM_AGENT_IDS.length);
  // A system agent cannot be deleted, so its id in this list is refused and its folder stays.
  await edit((registry) => registry.deleting.push('dar-idovad'));
  await expect(open().bootstrap()).rejects.toMatchObject({ message: 'Invalid pending deletion.' });
  expect(await readdir(path('agents'))).toHaveLength(SYSTEM_AGENT_IDS.length);
});
