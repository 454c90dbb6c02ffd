import { chmod, mkdir, readdir, readFile, rm, stat, symlink, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { noConnections } from '../../connections/connections.fixture.js';
import type { Account } from '../../connections/service.js';
import type { AgentCreateSchema } from '../../contracts/agents/agent-changes.js';
import { AgentImportReviewSchema, type AgentImportSchema } from '../../contracts/agents/bundles.js';
import { emptyResourceSelection } from '../../contracts/agents/resource-selection.js';
import { canonicalJson, sha256 } from '../../kernel/json.js';
import { Skills } from '../../skills/service.js';
import type { AgentStore } from '../store/agent-store.js';
import { openTestWorkspace } from '../workspace.fixture.js';
import { AgentTransfer } from './agent-transfer.js';
import { bundleFile, id, testBundle, writtenBundle } from './bundle.fixture.js';

const account: Account = {
  id: id(2),
  connectorId: 'mail',
  label: 'Work',
  auth: 'authorized',
  enabled: true,
  revision: 1,
  mailConfiguration: { email: 'me@x.org', imap: { host: 'imap.x.org', port: 993 } },
};

let root: string;
let agents: AgentStore;
let skills: Skills;
let transfer: AgentTransfer;
beforeEach(async () => {
  ({ root, agents } = await openTestWorkspace());
  skills = new Skills(root, {} as ConstructorParameters<typeof Skills>[1]); // nothing here has a credential
  const connections = { ...noConnections, list: () => [account] };
  transfer = new AgentTransfer({ agents, connections, skills }, join(root, 'agent-transfers'));
});

const makeAgent = (configuration: Partial<AgentCreateSchema> = {}) =>
  agents.create({ name: 'Traveller', instructions: 'Travel.', ...configuration }, 'traveller');
const put = async (folder: string, path: string, content: string | Uint8Array) => {
  await mkdir(dirname(join(folder, path)), { recursive: true });
  await writeFile(join(folder, path), content);
};
const exported = async (agentId: string, name = 'agent.kestrov') => {
  const path = join(root, name);
  const { checks } = await transfer.export({ agentId, path });
  return { path, checks, bundle: JSON.parse(await readFile(path, 'utf8')) };
};
const reviewed = async (path: string, review: object = {}) =>
  AgentImportReviewSchema.parse({ digest: (await transfer.preview(path)).digest, ...review });

test('an agent arrives with its files, skills and packages, and without what is private', async () => {
  const plug = join(root, 'plug');
  await put(plug, 'extensions/index.js', 'export default () => {};');
  const { id: pluginId } = await skills.plugins.install({ source: plug, key: 'plug' });
  await expect.poll(async () => (await skills.plugins.inspect(pluginId)).status).toBe('installed');
  await put(root, 'long/SKILL.md', `---\nname: long\ndescription: Long.\n---\n${'Words.\n'.repeat(1_000)}`);
  const skill = await skills.imports.adopt(join(root, 'long'));
  const { id: agentId, directory } = await makeAgent({
    enabledConnectors: ['mail'],
    inputs: ['/data'],
    ontologyAccess: 'read-write',
    bash: true,
    resourceSelection: {
      ...emptyResourceSelection(),
      disabledSkills: [`skills/library-${skill.id}/SKILL.md`],
      plugins: [pluginId, id(7)],
      skills: [skill, { id: id(8), version: skill.version }],
      connections: [id(2), id(9)].map((connectionId) => ({ connectionId, capabilities: ['mail.read'] })),
    },
  });
  const picture = new Uint8Array([0, 255, 1]);
  await put(directory, 'skills/a/picture.png', picture);
  await put(directory, 'scripts/run.sh', 'ls');
  await chmod(join(directory, 'scripts/run.sh'), 0o650);
  await put(directory, 'skills/a/.env.local', 'KEY=1');
  await put(directory, 'skills/.git/config', '');
  await put(directory, `skills/.stage-${crypto.randomUUID()}`, 'half');
  await symlink('/etc', join(directory, 'skills/etc'));

  const { path, checks, bundle } = await exported(agentId);
  const left = [
    `Excluded sensitive/cache path: ${directory}/skills/.git`,
    `Excluded sensitive/cache path: ${directory}/skills/a/.env.local`,
    `Symbolic link not copied: ${directory}/skills/etc; re-create its target if needed.`,
    `Missing library skill: ${id(8)}@${skill.version}`,
    `Missing plugin: ${id(7)}`,
    `Missing connection: ${id(9)} (mail.read)`,
  ];
  expect(checks).toEqual(['Explanation and export notes are embedded in the bundle.', ...left]);
  expect(bundle.notes).toContain(`## Export notes\n- ${left.join('\n- ')}`);
  expect(bundle.missingResources).toEqual(left.slice(3));
  expect(bundle.connections).toEqual([
    { id: id(2), connectorId: 'mail', label: 'Work', account: 'me@x.org', capabilities: ['mail.read'] },
  ]);
  expect(JSON.stringify(bundle)).not.toContain('imap.x.org');
  await expect(exported(agentId)).rejects.toThrow('The export file already exists. Choose a new filename.');
  // Here that would be a file of this name in the current folder.
  await expect(transfer.export({ agentId, path: 'C:\\agent.kestrov' })).rejects.toThrow('Use an absolute file path.');
  expect(await readdir(root)).not.toContainEqual(expect.stringMatching(/\.tmp$/));

  await skills.library.remove(skill.id);
  await skills.plugins.change(pluginId, 'configure', false);
  expect(await transfer.preview(path)).toMatchObject({
    name: 'Traveller',
    plugins: [{ label: plug, resolution: 'Reuse identical content; destination is disabled.' }],
    connections: [{ account: 'me@x.org', candidates: [{ id: id(2), label: 'Work' }] }],
    skills: [{ version: skill.version, enabled: true }],
    bash: true,
    ontologyAccess: 'read-write',
  });
  const result = await transfer.import({ path, review: await reviewed(path, { plugins: ['plugins/0'] }) }, 'key');
  const imported = await agents.get(result.agentId);
  const [{ id: skillId } = {}] = await skills.library.listAll();
  expect(imported).toMatchObject({
    name: 'Traveller',
    bash: false,
    inputs: [],
    ontologyAccess: 'read',
    enabledConnectors: [],
    connectionRequirements: [{ sourceConnectionId: id(2), account: 'me@x.org', capabilities: ['mail.read'] }],
    resourceSelection: {
      disabledSkills: [`skills/library-${skillId}/SKILL.md`],
      plugins: [pluginId],
      skills: [{ id: skillId, version: skill.version }],
      connections: [],
    },
  });
  expect(new Uint8Array(await readFile(join(imported.directory, 'skills/a/picture.png')))).toEqual(picture);
  expect((await stat(join(imported.directory, 'scripts/run.sh'))).mode & 0o777).toBe(0o700);
  const notes = await readFile(result.notesPath, 'utf8');
  expect(notes).toContain('Bash requirement remains disabled; enable in Agent Settings when needed.');
  expect(notes).toContain('Ontology write access remains disabled; enable in Agent Settings when needed.');
  expect(notes).toContain('reused and disabled setting preserved.');
});

test('the texts of a system agent travel, although they are in no folder', async () => {
  const { bundle } = await exported('create-agent');
  const paths = bundle.files.map(({ path }: { path: string }) => path);
  expect(paths).toContain('agent/AGENTS.md');
  expect(paths.every((path: string) => /^agent\/(AGENTS\.md$|skills\/|scripts\/)/.test(path))).toBe(true);
});

test('an improved agent without skills and scripts misses nothing', async () => {
  const { id: agentId } = await makeAgent();
  await agents.access(agentId, {}, (agent, commit) =>
    commit({ ...agent, revision: 2, harnessResources: { 'AGENTS.md': 'Travel light.' } }),
  );
  const { checks, bundle } = await exported(agentId);
  expect([checks.length, bundle.missingResources]).toEqual([1, []]);
  expect(bundle.files.map(({ path }: { path: string }) => path)).toEqual(['agent/AGENTS.md']);
});

test.each<[string, string, (directory: string) => Promise<unknown>]>([
  ['without instructions', 'Bundle has no instructions', (directory) => rm(join(directory, 'AGENTS.md'))],
  [
    'with files that differ in letter case alone',
    'Duplicate asset path',
    async (directory) => {
      for (const name of ['Readme', 'README']) await put(directory, `skills/${name}`, '');
    },
  ],
  ['with a name for which other systems have no file', 'Unsafe bundle path', (to) => put(to, 'skills/a:b', '')],
])('an agent %s does not count as exported', async (_, told, change) => {
  const { id: agentId, directory } = await makeAgent();
  await change(directory);
  const before = await readdir(root);
  await expect(exported(agentId)).rejects.toThrow(told);
  expect(await readdir(root)).toEqual(before);
});

test('an agent of which much is left out can still be imported, and the preview fits a reply', async () => {
  const { id: agentId, directory } = await makeAgent();
  for (let count = 0; count < 320; count++) {
    const name = `${count}`.padEnd(200, 'x');
    await put(directory, `skills/${name}/a/.git/x`, '');
    await symlink('/dev/null/nowhere', join(directory, 'skills', name, 'link'));
  }
  const { path, bundle } = await exported(agentId);
  expect(bundle.notes.length).toBeLessThanOrEqual(100_000);
  expect(bundle.notes).toMatch(/\n- \d+ more notes have no room here\.$/);
  const { notes } = await transfer.preview(path);
  expect(notes).toMatch(/\n\nShortened to fit\. The bundle file has everything\.$/);
});

test('an agent from another version of the application uses the packages that come with this one', async () => {
  const [web] = await skills.plugins.inventory();
  const bundle = testBundle();
  const others = bundle.files.filter(({ path }) => !path.startsWith('plugins/'));
  const files = [...others, bundleFile('plugins/0/package.json', '{"name":"@ulmira/web-access","version":"0.9.0"}')];
  const path = await writtenBundle({ ...bundle, files });
  const { plugins } = await transfer.preview(path);
  expect(plugins).toMatchObject([{ resolution: 'Reuse identical content; destination is enabled.' }]);
  const { agentId } = await transfer.import({ path, review: await reviewed(path, { plugins: ['plugins/0'] }) }, 'key');
  expect((await agents.get(agentId)).resourceSelection?.plugins).toEqual([web?.id]);
  expect(await skills.plugins.inventory()).toEqual([web]);
});

test('what comes from elsewhere is copied, and a package of a known name stays switched off', async () => {
  const path = await writtenBundle(testBundle());
  const first = await transfer.import({ path, review: await reviewed(path, { plugins: ['plugins/0'] }) }, 'first');
  const { resourceSelection, icon } = await agents.get(first.agentId);
  const [copy] = (await skills.plugins.inventory()).filter(({ id }) => resourceSelection?.plugins.includes(id));
  expect(copy).toMatchObject({ enabled: true, path: join(dirname(first.notesPath), 'plugins/0') });
  expect(icon).toBe(null);
  expect(first.checks).toContainEqual(expect.stringContaining('Platform differs: plan9/mips → '));

  const other = testBundle();
  other.files.push(bundleFile('plugins/0/more.js', ''));
  const changed = await writtenBundle(other);
  const coding = { projectDirectory: root, packages: [], skills: ['notes', 'other'], extensions: [] };
  const inputs = [root, '/dev/null/nowhere', 'work/a.csv'];
  const review = await reviewed(changed, {
    ...{ plugins: ['plugins/0'], coding, inputs },
    bash: true,
    ontologyAccess: 'read-write',
  });
  const second = await transfer.import({ path: changed, review }, 'second');
  const agent = await agents.get(second.agentId);
  const installed = await skills.plugins.inventory();
  expect(installed.find(({ id }) => agent.resourceSelection?.plugins.includes(id))?.enabled).toBe(false);
  const place = dirname(second.notesPath);
  expect(agent).toMatchObject({
    ...{ bash: true, ontologyAccess: 'read-write' },
    inputs,
    coding: { skills: [join(place, 'coding/skills/0/notes'), 'other'] },
  });
  const notes = await readFile(second.notesPath, 'utf8');
  for (const check of [
    'Plugin plug: same name, different content. Copied disabled;',
    `Input exists; confirm correct data/site: ${root}`,
    'Input requires remapping: /dev/null/nowhere',
    'Relative input was not copied with working data; confirm: work/a.csv',
  ]) {
    expect(notes).toContain(`\n- ${check}`);
  }
});

test('no sign-in of the user goes along with a skill that an agent from elsewhere has, too', async () => {
  const bundle = testBundle();
  const version = bundle.librarySkills[0]?.version ?? '';
  const folder = join(root, 'tea');
  for (const { path, data } of bundle.files) {
    const [, name] = /^library\/[^/]+\/(.*)/.exec(path) ?? [];
    if (name) await put(folder, name, Buffer.from(data, 'base64'));
  }
  const { id: skillId } = await skills.imports.adopt(folder);
  const { id: credentialId } = await skills.credentials.save({
    label: 'Tea',
    type: 'credential_file',
    fileContent: 'x',
  });
  await skills.library.configure(skillId, version, { enabled: true, credentialId });

  const path = await writtenBundle(bundle);
  const { agentId, checks } = await transfer.import({ path, review: await reviewed(path, { bash: true }) }, 'key');
  expect(checks).toContainEqual(expect.stringContaining('Library skill tea: a sign-in of yours'));
  const { resourceSelection: selection = emptyResourceSelection() } = await agents.get(agentId);
  expect(selection.skills).toEqual([{ id: skillId, version }]);
  expect(await skills.contextOf(selection)).toEqual({});
  expect(await skills.contextOf({ ...selection, disabledSkills: [] })).toMatchObject({
    skillCredentialSummary: [expect.stringContaining('bound to Credential File "Tea"')],
  });
});

test('a key makes one agent, of one file and one review, however often it is used', async () => {
  const path = await writtenBundle(testBundle());
  const review = await reviewed(path, { plugins: ['plugins/0'] });
  const result = await transfer.import({ path, review }, 'key');
  const again = () => transfer.import({ path, review }, 'key');
  expect(await again()).toEqual(result);

  const receipt = join(dirname(result.notesPath), 'receipt.json');
  const { result: _, ...begun } = JSON.parse(await readFile(receipt, 'utf8'));
  await writeFile(receipt, JSON.stringify(begun)); // as if the application had died right before it wrote the result
  expect(await again()).toEqual(result);
  expect((await agents.list()).filter(({ ownership }) => ownership === 'user')).toHaveLength(1);

  const other = await writtenBundle({ ...testBundle(), notes: 'Other' });
  const refused: [AgentImportSchema, string, string][] = [
    [{ path, review: { ...review, bash: true } }, 'key', 'Import key belongs to a different review.'],
    [{ path: other, review: await reviewed(other) }, 'key', 'Import key already belongs to a different bundle'],
    [{ path: other, review }, 'new', 'Review this bundle before applying it.'],
    [{ path, review: { ...review, connections: { a: 'b' } } }, 'new', 'Connections are requirements only.'],
    [{ path, review: { ...review, plugins: ['plugins/1'] } }, 'new', 'Unknown plugin selection.'],
    [{ path, review }, '', 'Supply an idempotency key'],
    [{ path: `${path}.gone`, review }, 'new', 'A required file or directory was not found.'],
  ];
  for (const [request, key, told] of refused) await expect(transfer.import(request, key)).rejects.toThrow(told);
  expect(await readdir(join(root, 'agent-transfers'))).toHaveLength(1);
});

test('copies never leave their folder, whatever stands there', async () => {
  const path = await writtenBundle(testBundle());
  const review = await reviewed(path);
  const { notesPath } = await transfer.import({ path, review }, 'key');
  await rm(join(dirname(notesPath), 'receipt.json'));
  await rm(join(dirname(notesPath), 'plugins'), { recursive: true });
  await symlink(root, join(dirname(notesPath), 'plugins'));
  await expect(transfer.import({ path, review }, 'key')).rejects.toThrow('Symlink in import destination');
  expect(await readdir(root)).not.toContain('0');
});

test('an import for which the library has no room leaves it as it was', async () => {
  for (let count = 0; count < 99; count++) {
    await put(root, `many/${count}/SKILL.md`, `---\nname: skill-${count}\ndescription: One of many.\n---\n`);
    await skills.imports.adopt(join(root, 'many', `${count}`));
  }
  const bundle = testBundle();
  const text = '---\nname: coffee\ndescription: Makes coffee.\n---\n';
  const version = sha256(canonicalJson({ 'SKILL.md': text }));
  bundle.librarySkills.push({ id: id(3), version, root: `library/${id(3)}`, enabled: true, source: 'coffee' });
  bundle.files.push(bundleFile(`library/${id(3)}/SKILL.md`, text));
  const path = await writtenBundle(bundle);
  await expect(transfer.import({ path, review: await reviewed(path) }, 'key')).rejects.toThrow();
  expect(await skills.library.listAll()).toHaveLength(99);
});
