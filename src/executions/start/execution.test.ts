import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { writeModelsFile } from '../../../tests/kit/scripted-provider-models.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import { piPaths } from '../../contracts/paths.js';
import { openTestHost, profile, providerKey } from '../../host/host.fixture.js';

const target = { id: 'dar-idovad', name: 'whoever', kind: 'agent' };
const image = { name: 'dot.gif', mimeType: 'image/gif', data: Buffer.from('GIF89a......').toString('base64') };
const file = (name: string, text = name) => ({ name, data: Buffer.from(text).toString('base64') });
const refused = (code: string, invalidParameters: string[] = []) => ({ ok: false, error: { code, invalidParameters } });

test.each([
  ['what the user says', { prompt: ' Hello ', images: [image] }, /^Hello$/],
  ['to look at images', { images: [image] }, /^Please describe or analyze the attached images\.$/],
  [
    'to take note of files',
    { files: [file('a.csv'), file('b.txt')] },
    /directory: work\/uploads\/a\.csv, work\/uploads\/b\.txt\. Ack/,
  ],
  ['both', { images: [image], files: [file('a.csv')] }, /^Please describe .* work\/uploads\/a\.csv\. Ack/],
])('the agent is asked %s', async (_, request, task) => {
  const host = await openTestHost();
  const { id, sessionId } = await host.data('execution.start', { target, ...request });
  const worker = await host.started();
  expect(worker.started).toMatchObject([
    {
      executionId: id,
      target: { id: 'dar-idovad', name: 'Ask Ulmira', kind: 'ask' },
      prompt: expect.stringMatching(task),
      agentContext: { sessionId, memoryWritesAllowed: 'prompt' in request, memory: { revision: 0 } },
    },
  ]);
});

test('who has several reasons to be refused is told the first, and nothing is left behind', async () => {
  const { ask, directory, data, useProfile, createAgent } = await openTestHost();
  const start = (request: object = {}) => ask('execution.start', { target, ...request });
  await useProfile({ ...profile, provider: 'anthropic', model: 'gone' });
  expect(await start({ target: { ...target, id: 'nobody' } })).toMatchObject(refused('AGENT_NOT_FOUND'));
  expect(await start()).toMatchObject(refused('INVALID_REQUEST', ['prompt']));
  expect(await start({ intent: 'activation' })).toMatchObject(refused('INVALID_REQUEST', ['prompt']));
  expect(await start({ prompt: 'Hi' })).toMatchObject(refused('PROVIDER_CREDENTIAL_MISSING', ['tier']));
  await useProfile({ ...profile, model: 'gone' });
  const unexpected = { prompt: 'Hi', expectedSessionId: crypto.randomUUID() };
  expect(await start(unexpected)).toMatchObject(refused('MODEL_UNAVAILABLE', ['tier']));
  await useProfile(profile);
  expect(await start(unexpected)).toMatchObject(refused('AGENT_CONFLICT'));

  const coding = { projectDirectory: directory, packages: [], skills: [], extensions: [] };
  const id = await createAgent({ name: 'Coder', coding });
  const accounts = { target: { ...target, id }, connectionIds: [crypto.randomUUID()] };
  expect(await start(accounts)).toMatchObject(refused('AGENT_PROTECTED'));
  await data('agents.archive', { agentId: id, expectedRevision: 1, archived: true });
  expect(await start(accounts)).toMatchObject(refused('AGENT_CONFLICT'));

  const left = await readdir(join(directory, 'agents'), { recursive: true });
  expect(left.filter((path) => /uploads|session-index/.test(path))).toEqual([]);
});

test('an agent with a broken skill starts without it, and is told so', async () => {
  const { data, directory, createAgent, started } = await openTestHost();
  const id = await createAgent({ name: 'Tea' });
  const skill = join(directory, `agents/Tea-${id}/skills/tea`);
  await mkdir(skill, { recursive: true });
  await writeFile(join(skill, 'SKILL.md'), 'Green.');
  await data('execution.start', { target: { ...target, id }, prompt: 'Hi' });
  expect((await started()).started[0]?.agentContext).toMatchObject({
    resources: { 'AGENTS.md': expect.any(String) },
    resourceWarnings: [expect.stringMatching(/^skills\/tea\/SKILL\.md was left out: /)],
  });
});

test('what an agent goes by can hold account data, which no model in the open is told', async () => {
  const address = 'http://127.0.0.1:9/'; // where no account data goes by itself
  const { ask, data, directory, started } = await openTestHost({
    prepare: (directory) => writeModelsFile(piPaths(directory).agentDir, address, [{ id: 'lab' }]),
  });
  const connectionSources = [{ connectionId: crypto.randomUUID(), capabilities: ['mail.read'] }];
  const agent = runningAgent({ agentId: target.id, connectionSources });
  const { id } = await data('agents.create', { name: 'Tea', purpose: 'Ada' }, { agent, idempotencyKey: 'tea' });
  const start = (id: string) => ask('execution.start', { target: { ...target, id }, prompt: 'Hi' });
  expect(await start(id)).toMatchObject({
    error: { message: expect.stringContaining('Choose another model profile') },
  });

  const registry = join(directory, '.ruravo/agents.json');
  const saved = JSON.parse(await readFile(registry, 'utf8'));
  const improved = { connectionSources, harnessResources: { 'AGENTS.md': 'Greet Ada.' } };
  const agents = saved.agents.map((each: { id: string }) => (each.id === target.id ? { ...each, ...improved } : each));
  await writeFile(registry, JSON.stringify({ ...saved, agents }));
  expect(await start(target.id)).toMatchObject({ ok: true }); // the assistant is there for every user
  const context = (await started()).started[0]?.agentContext;
  expect(context).toMatchObject({ connectionSources: [], hasHeardOfAccounts: false });
  expect(context?.resources['AGENTS.md']).not.toContain('Ada');
  expect(context?.resourceWarnings).toContainEqual(expect.stringContaining('improvements of this Agent were left out'));
});

test('rules for results hold for the saved task, not for a chat', async () => {
  const host = await openTestHost();
  const id = await host.createAgent({ name: 'Tea', defaultTask: 'Brew.', outputRules: 'One cup.' });
  const rules: unknown[] = [];
  for (const request of [{ prompt: 'Hi' }, { intent: 'activation' }]) {
    await host.data('execution.start', { target: { ...target, id }, ...request });
    const worker = await host.started(rules.length + 1);
    rules.push(worker.started.at(-1)?.agentContext?.outputRules);
    worker.say({ type: 'completed' });
    await expect.poll(async () => (await host.data('execution.status')).status).toBe('succeeded');
  }
  expect(rules).toEqual(['', 'One cup.']);
});

test('a model is tried when nobody knows whether it exists', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { data, useProfile } = await openTestHost({ prepare: (folder) => writeFile(piPaths(folder).modelsPath, '{') });
  await useProfile({ ...profile, model: 'new' });
  expect(await data('execution.start', { target, prompt: 'Hi' })).toMatchObject({ status: 'running' });
  vi.restoreAllMocks();
});

test('a start that fails puts back the files and the choice of the conversation', async () => {
  const { ask, data, directory, started } = await openTestHost();
  const agent = join(directory, 'agents/dar-idovad-system');
  const index = join(agent, '.ruravo/session-index.json');
  const uploads = join(agent, 'work/uploads');
  const failing = { target, files: [file('a', 'new'), file('a', 'newer'), file('b'), file('report')] };

  await mkdir(join(uploads, 'report'), { recursive: true });
  await writeFile(join(uploads, 'a'), 'old');
  expect(await ask('execution.start', failing)).toMatchObject(refused('AGENT_INVALID'));
  expect(await readdir(uploads)).toEqual(['a', 'report']);
  expect(await readFile(join(uploads, 'a'), 'utf8')).toBe('old');
  await expect(readFile(index)).rejects.toThrow('ENOENT');

  const { sessionId } = await data('execution.start', { target, prompt: 'Hi', files: [file('c')] });
  const worker = await started();
  expect(worker.started[0]?.agentContext?.uploadedFiles).toEqual(['work/uploads/a', 'work/uploads/c']);
  worker.say({ type: 'completed' });
  await expect.poll(async () => (await data('execution.status')).status).toBe('succeeded');
  const before = await readFile(index);
  const again = { ...failing, expectedSessionId: sessionId };
  expect(await ask('execution.start', again)).toMatchObject(refused('AGENT_INVALID'));
  expect(await readFile(index)).toEqual(before);
});

test('what an agent is told is kept without the keys of model providers', async () => {
  const { data, started, directory } = await openTestHost();
  const { id } = await data('execution.start', { target, prompt: `Use ${providerKey}.` });
  await started();
  const evidence = join(directory, 'agents/dar-idovad-system/.ruravo/executions', id);
  expect(await readdir(evidence)).toContain('snapshot.json');
  for (const file of await readdir(evidence)) {
    expect(await readFile(join(evidence, file), 'utf8'), file).not.toContain(providerKey);
  }
});

test('an agent is started once at a time', async () => {
  const { ask, started } = await openTestHost();
  const start = () => ask('execution.start', { target, prompt: 'Hi' });
  const answers = await Promise.all([start(), start()]);
  const [first, second] = answers.toSorted((one, other) => Number(other.ok) - Number(one.ok)); // either may be the one
  expect(first).toMatchObject({ ok: true, data: { status: 'running' } });
  expect(second).toMatchObject(refused('EXECUTION_BUSY'));
  await started();
  expect(await start()).toMatchObject({
    error: { code: 'AGENT_CONFLICT', message: expect.stringContaining('Wait for the current task to finish.') },
  });
});

test('an execution is known while it runs, afterwards, and after a restart', async () => {
  const host = await openTestHost();
  expect(await host.ask('execution.status')).toMatchObject(refused('EXECUTION_NOT_FOUND'));
  const { id: executionId } = await host.data('execution.start', { target, prompt: 'Hi' });
  const worker = await host.started();
  worker.say({ type: 'text', delta: 'x'.repeat(1_000) });
  const message = { executionId, messageId: crypto.randomUUID(), mode: 'steer', text: 'Shorter.' };
  expect(await host.data('execution.message', message)).toMatchObject({ status: 'pending' });
  const stopping = host.data('execution.cancel', { executionId });
  await expect.poll(() => worker.heard.at(-1)).toMatchObject({ type: 'abort' });
  worker.say({ type: 'cancelled' });
  expect(await stopping).toMatchObject({ status: 'cancelled', outputBytes: 1_000 });

  await host.close();
  const later = await openTestHost({ folder: host.directory });
  for (const request of [undefined, { executionId }]) {
    expect(await later.data('execution.status', request)).toMatchObject({ id: executionId, status: 'cancelled' });
  }
  expect(await later.data('execution.cancel', { executionId })).toMatchObject({ status: 'cancelled' });
  expect(await later.ask('execution.message', message)).toMatchObject(refused('EXECUTION_NOT_FOUND'));
  const { nextCursor: cursor } = await later.data('execution.output', { executionId });
  expect(await later.data('execution.output', { executionId, cursor })).toMatchObject({ text: 'x'.repeat(100) });
  const unknown = { executionId: crypto.randomUUID() };
  for (const operation of ['execution.status', 'execution.output', 'execution.cancel'] as const) {
    expect(await later.ask(operation, unknown)).toMatchObject(refused('EXECUTION_NOT_FOUND'));
  }
});

test('executions of another workspace stay out of sight', async () => {
  const { ask, data, started, directory } = await openTestHost();
  const { id: executionId } = await data('execution.start', { target, prompt: 'Hi' });
  (await started()).say({ type: 'completed' });
  await expect.poll(async () => (await data('execution.status')).status).toBe('succeeded');
  await data('settings.update', { workspaceDirectory: join(directory, 'lab') });
  expect(await ask('execution.status')).toMatchObject(refused('EXECUTION_NOT_FOUND'));
  expect(await ask('execution.output', { executionId })).toMatchObject(refused('EXECUTION_NOT_FOUND'));
  await data('settings.update', { workspaceDirectory: null });
  expect(await data('execution.status')).toMatchObject({ id: executionId });
});
