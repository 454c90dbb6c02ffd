import { randomBytes, randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { emptyAnalysis } from '../../contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { Refusal } from '../../contracts/operation.js';
import { agentContext } from '../scripted-worker.fixture.js';
import { ExecutionRecords, type ExecutionRecordsOptions } from './execution-records.js';
import type { AgentFolders } from './record-file.js';

let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'records-'));
  for (const id of ['writer', 'create-agent']) await mkdir(join(root, id));
});
afterEach(() => rm(root, { recursive: true }));

const folder = (id: string) => ({ id, directory: join(root, id) });
const asked: string[] = [];
const agents: AgentFolders = {
  list: async () => [folder('create-agent'), folder('writer')],
  async access(id, _rules, task) {
    asked.push(id);
    if (!(await readdir(root)).includes(id)) throw new Refusal('AGENT_NOT_FOUND', 'Agent not found.');
    return task(folder(id));
  },
};
const open = (options: Partial<ExecutionRecordsOptions> = {}) =>
  new ExecutionRecords({ agents, isLive: () => false, credentials: {}, ...options });

function record(agentId = 'writer', changes: Partial<ExecutionRecordSchema['outcome']> = {}): ExecutionRecordSchema {
  return {
    version: 1,
    outcome: {
      id: randomUUID(),
      target: { id: agentId, name: agentId, kind: 'agent' },
      status: 'succeeded',
      effective: { tier: 'low', provider: 'openai', model: 'scripted', thinkingLevel: 'off' },
      startedAt: '2030-01-01T00:00:00.000Z',
      endedAt: null,
      durationMs: null,
      progress: '',
      outputPreview: '',
      outputBytes: 0,
      outputComplete: true,
      failure: null,
      agentDirectory: join(root, agentId),
      ...changes,
    },
    text: 'Once upon a time',
    truncated: false,
    tools: [],
    toolsTruncated: false,
    snapshotReady: false,
    analysis: emptyAnalysis(),
  };
}
const fileOf = ({ outcome }: ExecutionRecordSchema, name = 'record.json') =>
  join(outcome.agentDirectory ?? '', '.ruravo/executions', outcome.id, name);

test('what the agent is told is kept without any credential', async () => {
  const credentials = { OPENAI_API_KEY: 'key-of-the-provider', XAI_API_KEY: undefined };
  const records = open({ credentials });
  const running = record('writer', { status: 'running', evidencePersistence: 'pending' });
  const context = agentContext({
    cwd: join(root, 'writer'),
    resources: { 'AGENTS.md': 'Use key-of-the-provider or key-of-the-skill.' },
    skillEnv: { TOKEN: 'key-of-the-skill', PIN: '1234' },
  });
  const prompt = 'My key is key-of-the-provider.';
  await records.prepare(running, context, prompt);

  const text = await readFile(fileOf(running, 'snapshot.json'), 'utf8');
  expect(text).not.toMatch(/key-of-the-|1234/);
  const snapshot = await records.readSnapshot(running.outcome.id);
  expect(snapshot).toMatchObject({
    context: { skillEnv: { TOKEN: '[REDACTED]', PIN: '[REDACTED]' }, cwd: context.cwd },
    prompt: 'My key is [REDACTED].',
    promptBytes: prompt.length,
  });
  const live = open({ isLive: () => true });
  expect(await live.find(running.outcome.id)).toMatchObject({
    snapshotReady: true,
    outcome: { status: 'running', evidencePersistence: 'saved' },
  });
  await expect(records.prepare(record(), { ...context, cwd: root }, prompt)).rejects.toThrow(/workspace changed/);
});

test('a record left by a crash reads as failed, and its file stays as it was', async () => {
  const records = open();
  const lost = [record('writer', { status: 'running' }), record('create-agent', { status: 'running' })];
  for (const each of lost) await records.save(each.outcome.target.id, () => each);
  const [plain, creation] = await Promise.all(lost.map(({ outcome }) => records.find(outcome.id)));
  expect(plain).toMatchObject({ text: 'Once upon a time', outcome: { failure: { code: 'EXECUTION_FAILED' } } });
  expect(creation?.text).toMatch(/^Once upon a time\n\n\*\*Application recovery summary\*\*/);
  expect(creation?.outcome).toMatchObject({ status: 'failed', outputComplete: false });
  expect((await records.list({ offset: 0 })).executions.map(({ status }) => status)).toEqual(['failed', 'failed']);
  expect(await readFile(fileOf(lost[0] ?? record()), 'utf8')).toContain('"status":"running"');
});

test('a record is found where it is, without asking the other agents', async () => {
  const before = record();
  await open().save('writer', () => before);
  const records = open();
  asked.length = 0;
  await records.find(before.outcome.id);
  await records.output({ executionId: before.outcome.id });
  expect(asked).toEqual(['writer', 'writer']);

  await rm(join(root, 'writer'), { recursive: true });
  await expect(records.find(before.outcome.id)).rejects.toThrow(/not found in the selected workspace/);
  for (const id of [randomUUID(), '../writer']) {
    await expect(records.find(id)).rejects.toThrow(expect.objectContaining({ code: 'AGENT_NOT_FOUND' }));
  }
});

test('pages come newest first; damaged and foreign records are counted there and refused here', async () => {
  const records = open();
  const good = [3, 1, 4, 1, 5, 9].map((day) => record('writer', { startedAt: `2030-01-0${day}` }));
  const damaged = record();
  const foreign = record();
  for (const each of [...good, damaged, foreign]) await records.save('writer', () => each);
  await writeFile(fileOf(damaged), '{"version":1');
  await writeFile(fileOf(foreign), await readFile(fileOf(good[0] ?? damaged)));
  await mkdir(join(root, 'writer/.ruravo/executions', randomUUID()));
  await mkdir(join(root, 'writer/.ruravo/executions/notes'));

  const page = await records.list({ agentId: 'writer', offset: 0 });
  expect(page).toMatchObject({ nextOffset: 5, complete: false, incomplete: 3 });
  expect(page.executions.map(({ startedAt }) => startedAt.at(-1))).toEqual(['9', '5', '4', '3', '1']);
  const [first, second] = good
    .filter(({ outcome }) => outcome.startedAt === '2030-01-01')
    .map(({ outcome }) => outcome.id);
  const last = [first, second].sort().at(-1);
  expect(await records.list({ offset: 5 })).toMatchObject({
    executions: [{ id: last }],
    nextOffset: null,
    complete: true,
  });
  await expect(records.list({ agentId: 'nobody', offset: 0 })).rejects.toThrow(/Agent not found/);
  await rm(join(root, 'create-agent'), { recursive: true });
  expect(await records.list({ offset: 0 })).toMatchObject({ executions: { length: 5 }, incomplete: 4 });

  await expect(records.find(damaged.outcome.id)).rejects.toThrow(/retained for inspection/);
  await expect(records.find(foreign.outcome.id)).rejects.toThrow(/identity does not match/);
  expect(await readFile(fileOf(damaged), 'utf8')).toBe('{"version":1');
});

test('an answer is read in pages whose cursors hold until it changes', async () => {
  const text = `${'x'.repeat(899)}🙂${'y'.repeat(899)}`;
  const saved = { ...record(), text };
  const executionId = saved.outcome.id;
  await open().save('writer', () => saved);
  const first = await open().output({ executionId });
  expect([first.text.length, first.complete, first.totalBytes]).toEqual([899, false, 899 + 4 + 899]);
  const second = await open().output({ executionId, cursor: first.nextCursor ?? '' });
  expect(first.text + second.text).toHaveLength(1_799);
  for (const cursor of ['stored:', `${first.nextCursor}x`, 'stored:0:0']) {
    await expect(open().output({ executionId, cursor })).rejects.toThrow(/cursor is stale/);
  }
  await open().save('writer', () => ({ ...saved, text: 'short' }));
  await expect(open().output({ executionId, cursor: first.nextCursor ?? '' })).rejects.toThrow(/cursor is stale/);
});

test('however much an execution was told, its record gives it back, and what repeats takes no room', async () => {
  const records = open();
  const large = record();
  const event = { kind: 'output', at: '', label: 'small', data: '{"path":"a"}', truncated: false } as const;
  const long = {
    ...event,
    kind: 'request',
    label: 'large',
    data: `\u0001\ud800${randomBytes(300_000).toString('hex')}`,
  } as const;
  const events = [event, long, ...Array.from({ length: 200 }, () => ({ ...long, data: `${long.data}, and more` }))];
  large.analysis?.events.push(...events);
  await records.save('writer', () => large);
  expect((await records.find(large.outcome.id)).analysis?.events).toEqual(events);
  expect((await records.findShown(large.outcome.id)).analysis?.events).toHaveLength(events.length);
  const folder = join(large.outcome.agentDirectory ?? '', '.ruravo/executions');
  const sizes = [`${large.outcome.id}/record.json`, 'texts/1'].map(
    async (name) => (await stat(join(folder, name))).size,
  );
  expect((await Promise.all(sizes)).reduce((sum, size) => sum + size)).toBeLessThan(700_000);
});

test('records and snapshots of earlier releases, which wrote all texts out, are read as they are', async () => {
  const old = record();
  const { id, agentDirectory = '' } = old.outcome;
  old.analysis?.events.push({ kind: 'output', at: '', label: 'a.md', data: 'x'.repeat(9_000), truncated: false });
  const folder = join(agentDirectory, '.ruravo/executions', id);
  await mkdir(folder, { recursive: true });
  await writeFile(join(folder, 'record.json'), JSON.stringify(old));
  await writeFile(join(folder, 'snapshot.json'), JSON.stringify({ version: 1, prompt: 'Roses?' }));
  expect(await open().find(id)).toEqual(old);
  expect(await open().findShown(id)).toEqual(old);
  expect(await open().readSnapshot(id)).toEqual({ version: 1, prompt: 'Roses?' });
});

test('what was lost of a trace says so, and costs the record nothing else', async () => {
  const saved = record();
  const event = { kind: 'request', at: '', label: 'Model request', data: 'x'.repeat(9_000), truncated: false } as const;
  saved.analysis?.events.push(event, { ...event, data: 'short' });
  await open().save('writer', () => saved);
  await writeFile(join(saved.outcome.agentDirectory ?? '', '.ruravo/executions/texts/1'), 'other');
  const { analysis } = await open().find(saved.outcome.id);
  expect(analysis?.events).toMatchObject([
    { data: expect.stringContaining('not on the disk'), truncated: true },
    { data: 'short' },
  ]);
});

test('no record is saved that could not be read, nor for an agent that has moved', async () => {
  const records = open();
  await expect(records.save('writer', () => record('create-agent'))).rejects.toThrow(/different workspace/);
  await expect(records.save('writer', () => ({ ...record(), text: 'x'.repeat(64_001) }))).rejects.toThrow();
});
