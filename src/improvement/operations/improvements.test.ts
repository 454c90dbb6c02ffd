import { execFileSync } from 'node:child_process';
import { mkdir, readFile, rename, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { wholeText } from '../../../tests/kit/whole-text.js';
import type { DataOf } from '../../contracts/families.js';
import { openTestHost } from '../../host/host.fixture.js';

type Host = Awaited<ReturnType<typeof openTestHost>>;
type Operation = Parameters<Host['ask']>[0];
type Name = 'prepare' | 'list' | 'inspect' | 'apply' | 'rollback' | 'trial' | 'history' | 'restore';

const operation = (name: Name): Operation => `agents.improvements.${name}`;
const skill = (name: string) => `---\nname: ${name}\ndescription: Helps.\n---\n`;
const picture = Buffer.from([0x89, 0x50, 0xff, 0x00, 0xd8]);

let host: Host;
let agentId: string;
let directory: string;
let revision: number;
beforeEach(async () => {
  host = await openTestHost();
  agentId = await host.createAgent({ name: 'Tides', instructions: 'Count waves.', defaultTask: 'Count.' });
  const record = await agent();
  ({ directory, revision } = record);
});

const agent = async () => JSON.parse(await wholeText((offset) => host.data('agents.inspect', { agentId, offset })));
const put = async (path: string, content: string | Buffer) => {
  await mkdir(join(directory, path, '..'), { recursive: true });
  await writeFile(join(directory, path), content);
};
const ask = (name: Name, input: object) => host.ask(operation(name), { agentId, ...input });
const data = (name: Name, input: object = {}) => host.data(operation(name), { agentId, ...input });
const refused = (code: string, text: string) => ({ error: { code, message: expect.stringContaining(text) } });
const edit = (newText: string, oldText = 'waves') => ({
  resources: [{ path: 'AGENTS.md', edits: [{ oldText, newText }] }],
});
const prepare = async (change: object, fields: object = {}): Promise<string> =>
  (await data('prepare', { expectedRevision: revision, summary: 'Better', ...change, ...fields })).id;
const change = async (name: 'apply' | 'rollback', improvementId: string) => {
  const summary = await data(name, { improvementId, expectedRevision: revision });
  revision = summary.currentRevision;
  return summary;
};
const applied = async (...fields: Parameters<typeof prepare>) => {
  const id = await prepare(...fields);
  await change('apply', id);
  return id;
};
const restore = async (commit: string) => {
  const restored = await data('restore', { expectedRevision: revision, commit, reason: 'It was better.' });
  revision = restored.revision;
  return restored;
};
const textOf = async (path = 'AGENTS.md') => (await host.data('resources.read', { agentId, path })).content;
const readAll = async (name: 'inspect' | 'history', input: object = {}) =>
  JSON.parse(
    await wholeText<DataOf<'agents.improvements.inspect'>>((offset, last) =>
      data(name, { ...input, offset, expectedHash: last?.sha256 }),
    ),
  );

test('a change is prepared, looked at, applied, tried and taken back', async () => {
  const trialPrompt = 'Count the waves of today.';
  const id = await prepare({ ...edit("$& or $' tides"), patch: { purpose: 'Count.' } }, { trialPrompt });
  expect([await textOf(), (await agent()).revision]).toEqual(['Count waves.', revision]);
  expect(await readAll('inspect', { improvementId: id })).toMatchObject({
    ...{ id, status: 'prepared', changedFields: ['purpose'], changedResources: ['AGENTS.md'], trialPrompt },
    fields: [{ field: 'purpose', before: '', after: 'Count.' }],
    resources: [{ path: 'AGENTS.md', before: 'Count waves.', after: "Count $& or $' tides." }],
  });
  expect(await change('apply', id)).toMatchObject({ status: 'applied', active: true, currentRevision: 2 });
  expect(await textOf()).toBe("Count $& or $' tides.");
  expect(await readFile(join(directory, 'AGENTS.md'), 'utf8')).toBe('Count waves.');
  const told = host.desktop.window('main').heard('onAgentStateChanged');
  expect(told.at(-1)).toMatchObject({ agentId, kind: 'changed' });

  const trial = await data('trial', { improvementId: id, expectedRevision: revision });
  const [work] = (await host.started()).started;
  expect(work).toMatchObject({
    prompt: trialPrompt,
    agentContext: { resources: { 'AGENTS.md': "Count $& or $' tides." } },
  });
  expect(await ask('rollback', { improvementId: id, expectedRevision: revision })).toMatchObject(
    refused('AGENT_CONFLICT', "Stop or finish the Agent's active execution"),
  );
  expect(await data('list')).toMatchObject({ improvements: [{ id, trialExecutionIds: [trial.id] }], complete: true });
  host.worker().say({ type: 'completed' });
  await vi.waitFor(async () => expect((await host.data('agents.state', { agentId })).ready).toBe(true));

  expect(await change('rollback', id)).toMatchObject({ status: 'rolled-back', active: false });
  expect(await agent()).toMatchObject({ purpose: '', revision: 3, activeImprovementId: null });
  expect(await textOf()).toBe('Count waves.');
  expect(await ask('apply', { improvementId: id, expectedRevision: revision })).toMatchObject(
    refused('AGENT_CONFLICT', 'already applied'),
  );
});

test('a version touches only what it names: other files stay with the agent, byte for byte', async () => {
  await put('skills/潮汐/SKILL.md', skill('潮汐'));
  await put('skills/a/SKILL.md', skill('a'));
  await put('skills/a/wave.png', picture);
  await put('scripts/count.sh', '#!/bin/sh');
  await host.data('agents.list');
  execFileSync('chmod', ['755', join(directory, 'scripts/count.sh')]);
  await applied({ resources: [{ path: 'skills/a/SKILL.md', content: skill('b') }] });

  await host.data('execution.start', { target: { id: agentId, name: 'Tides', kind: 'agent' }, intent: 'activation' });
  const { agentContext } = (await host.started()).started[0] ?? {};
  const folder = agentContext?.resourceDirectory ?? '';
  expect(agentContext?.resources).toMatchObject({
    'skills/a/SKILL.md': skill('b'),
    'skills/潮汐/SKILL.md': skill('潮汐'),
  });
  expect(await readFile(join(folder, 'skills/a/wave.png'))).toEqual(picture);
  expect(await readFile(join(folder, 'skills/a/SKILL.md'), 'utf8')).toBe(skill('b'));
  expect((await stat(join(folder, 'scripts/count.sh'))).mode & 0o777).toBe(0o755);

  const path = join(host.directory, 'tides.json');
  await host.data('agents.export', { agentId, path });
  const { files } = JSON.parse(await readFile(path, 'utf8'));
  expect(files).toEqual(
    expect.arrayContaining([
      expect.objectContaining({ path: 'agent/skills/a/wave.png', data: picture.toString('base64') }),
      expect.objectContaining({ path: 'agent/skills/a/SKILL.md', data: Buffer.from(skill('b')).toString('base64') }),
      expect.objectContaining({ path: 'agent/scripts/count.sh', executable: true }),
    ]),
  );
});

test('versions follow one another, and each can be made the newest again', async () => {
  const first = await applied(edit('tides'));
  const tier = (await agent()).tier;
  const second = await applied({ ...edit('storms', 'tides'), patch: { tier: 'low' } }, { reason: 'Weather.' });
  expect((await data('list')).improvements[0]).toMatchObject({ id: second, beforeCommit: null });
  const { appliedCommit, beforeCommit, ...oldest } = (await data('list', { offset: 1 })).improvements[0];
  expect(oldest).toMatchObject({ id: first, status: 'superseded' });
  expect(await data('list', { offset: 2 })).toEqual({ improvements: [], nextOffset: null, complete: true });
  expect(await readAll('history')).toMatchObject({
    parent: appliedCommit,
    message: expect.stringMatching(
      /^Apply: Better\n\nReason: Weather\.\n\nChanged settings: tier\nChanged resources: AGENTS\.md\nProposal: /,
    ),
  });

  expect(await change('rollback', second)).toMatchObject({ status: 'rolled-back' });
  expect(await agent()).toMatchObject({ activeImprovementId: first, tier });
  await restore(beforeCommit);
  expect([await textOf(), (await agent()).activeImprovementId]).toEqual(['Count waves.', null]);
  await restore(appliedCommit);
  expect((await data('list', { offset: 1 })).improvements[0]).toMatchObject({ id: first, status: 'applied' });
  expect(await ask('restore', { expectedRevision: revision, commit: appliedCommit, reason: 'x' })).toMatchObject(
    refused('AGENT_CONFLICT', 'already active'),
  );
  const log = execFileSync('git', ['log', '--format=%s', (await agent()).harnessCommit], {
    cwd: join(directory, '.ruravo/harness.git'),
    encoding: 'utf8',
  });
  expect(log.split('\n').map((line) => line.split(' ', 1)[0])).toEqual([
    ...['Restore', 'Restore', 'Rollback:', 'Apply:', 'Apply:', 'Before:', ''],
  ]);
});

test('files that were edited meanwhile stop a change, and are never written over', async () => {
  const id = await prepare(edit('tides'));
  await put('AGENTS.md', 'Mine.');
  expect(await ask('apply', { improvementId: id, expectedRevision: revision })).toMatchObject(
    refused('AGENT_CONFLICT', 'resources changed'),
  );
  await put('AGENTS.md', 'Count waves.');
  await change('apply', id);
  await put('AGENTS.md', 'Mine.');
  expect(await ask('rollback', { improvementId: id, expectedRevision: revision })).toMatchObject(
    refused('AGENT_CONFLICT', 'no files were overwritten'),
  );
  expect(await readFile(join(directory, 'AGENTS.md'), 'utf8')).toBe('Mine.');
});

test('who has chosen another model meanwhile can still apply a change and take it back', async () => {
  const choose = async (tier: string) => {
    await host.data('agents.update', { agentId, expectedRevision: revision, patch: { tier } });
    revision++;
  };
  const id = await prepare(edit('tides'));
  await choose('high');
  await change('apply', id);
  await choose('low');
  const { appliedCommit } = await change('rollback', id);
  expect([await textOf(), (await agent()).tier]).toEqual(['Count waves.', 'low']);
  await choose('high');
  await restore(appliedCommit);
  expect([await textOf(), (await agent()).tier]).toEqual(['Count tides.', 'high']);
});

test('of two who apply at once, one does', async () => {
  const ids = [await prepare(edit('tides')), await prepare(edit('storms'))];
  const replies = await Promise.all(
    ids.map((improvementId) => ask('apply', { improvementId, expectedRevision: revision })),
  );
  expect(replies.map(({ ok }) => ok).sort()).toEqual([false, true]);
});

const connection = { connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] };
const file = (path: string, content: string | null) => ({ resources: [{ path, content }] });

test.each([
  ['accounts', 'AGENT_PROTECTED', 'Account grants', { patch: { connections: [connection] }, expectedRevision: 9 }],
  ['an old revision', 'AGENT_CONFLICT', 'configuration changed', { ...edit('x'), expectedRevision: 9 }],
  [
    'a choice of resources',
    'AGENT_INVALID',
    'Agent Settings',
    { patch: { resourceSelection: { tools: [], plugins: [], skills: [], connections: [] } } },
  ],
  [
    'a passage that an earlier change has made twice',
    'AGENT_CONFLICT',
    'exactly once',
    { resources: [...file('AGENTS.md', 'waves, waves').resources, ...edit('tides').resources] },
  ],
  [
    'a passage of no file',
    'AGENT_CONFLICT',
    'exactly once',
    { resources: [{ ...edit('x').resources[0], path: 'skills/x' }] },
  ],
  ['no instructions', 'AGENT_INVALID', 'must remain present', file('AGENTS.md', null)],
  ['a skill without a description', 'AGENT_INVALID', 'nonempty name', file('skills/a/SKILL.md', 'x')],
  ['a skill of the library', 'AGENT_INVALID', 'library', file('skills/library-a/x.md', 'x')],
  ['a file that Git takes for its own', 'AGENT_INVALID', 'no part', file('skills/a/.Git./config', 'x')],
  ['nothing', 'AGENT_INVALID', 'No changes', file('AGENTS.md', 'Count waves.')],
])('not prepared: %s', async (_, code, text, fields) => {
  expect(await ask('prepare', { expectedRevision: revision, summary: 'Better', ...fields })).toMatchObject(
    refused(code, text),
  );
  expect(await data('list')).toMatchObject({ improvements: [] });
});

test('an agent that comes with the application keeps what it is', async () => {
  agentId = 'dar-idovad';
  const { tier, ...record } = await agent();
  revision = record.revision;
  expect(await ask('prepare', { expectedRevision: revision, summary: 'x', patch: { name: 'Mine' } })).toMatchObject(
    refused('AGENT_PROTECTED', 'profile only'),
  );
  expect(await ask('prepare', { expectedRevision: revision, summary: 'x', ...file('AGENTS.md', ' ') })).toMatchObject(
    refused('AGENT_INVALID', 'nonempty'),
  );
  const id = await applied({ patch: { tier: 'low' }, ...file('skills/a/SKILL.md', skill('a')) });
  expect(await textOf('docs/getting-started.md')).not.toBe('');
  await change('rollback', id);
  expect(await agent()).toMatchObject({ tier });
});

test('after an update, an agent that comes with the application goes back to what it comes with since', async () => {
  agentId = 'dar-idovad';
  ({ directory, revision } = await agent());
  const shipped = await textOf();
  const id = await applied(file('AGENTS.md', 'Better.'));
  const path = join(directory, '.ruravo/improvements', `${id}.json`);
  const kept = JSON.parse(await readFile(path, 'utf8'));
  const earlier = { ...kept, definitionVersion: kept.definitionVersion - 1, beforeCommit: kept.afterCommit };
  await writeFile(path, JSON.stringify({ ...earlier, beforeHash: kept.afterHash }));
  await change('rollback', id);
  expect(await textOf()).toBe(shipped);
});

test('a record of the old form becomes a new one when it is read, and a false one is refused', async () => {
  const id = await prepare(edit('tides'));
  const { commits } = await readAll('inspect', { improvementId: id });
  const path = join(directory, '.ruravo/improvements', `${id}.json`);
  const { storage: _, beforeCommit, afterCommit, ...record } = JSON.parse(await readFile(path, 'utf8'));
  const config = JSON.parse(
    execFileSync('git', ['show', `${commits.before}:agent.json`], {
      cwd: join(directory, '.ruravo/harness.git'),
    }).toString(),
  );
  const inline = (text: string) => ({ config, resources: { 'AGENTS.md': text } });
  await writeFile(path, JSON.stringify({ ...record, before: inline('Count waves.'), after: inline('Count tides.') }));
  expect(await data('list')).toMatchObject({ improvements: [{ id, status: 'prepared' }] });
  expect(JSON.parse(await readFile(path, 'utf8'))).toMatchObject({ storage: 'git' });
  await change('apply', id);
  expect(await textOf()).toBe('Count tides.');

  await rename(path, path.replace(id, '00000000-0000-4000-8000-000000000001'));
  expect(await ask('list', {})).toMatchObject(refused('AGENT_STORAGE_FAILED', '000000000001.json is not valid.'));
});

test('a damaged suggestion is named behind all others, and in the way of none', async () => {
  const [first, damaged, last] = [
    await prepare(edit('tides')),
    await prepare(edit('rain')),
    await prepare(edit('storms')),
  ];
  await writeFile(join(directory, '.ruravo/improvements', `${damaged}.json`), '{"id"');
  const listed = [await data('list', {}), await data('list', { offset: 1 })];
  expect(listed.map(({ improvements }) => improvements[0].id)).toEqual([last, first]);
  expect(await ask('list', { offset: 2 })).toMatchObject(
    refused('AGENT_STORAGE_FAILED', `${damaged}.json is not valid.`),
  );
  await change('apply', last);
  expect(await textOf()).toBe('Count storms.');
});
