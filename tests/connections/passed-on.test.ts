import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from '@photostructure/sqlite';
import { expect, test, vi } from 'vitest';
import { runningAgent } from '../../src/contracts/call.fixture.js';
import { piPaths } from '../../src/contracts/paths.js';
import { openTestHost } from '../../src/host/host.fixture.js';
import { writeModelsFile } from '../kit/scripted-provider-models.js';
import { openWorkingHost } from './working-host.js';

const capabilities = ['database.read'];
const programSources = `--import ${new URL('../kit/program-sources.mjs', import.meta.url).href}`;
const tools = ['ruruvevev', 'read', 'write', 'ls', 'find', 'write_output'];

/** Gives the id of an account that all agents may use when it is assigned to them. */
async function openDatabase({ data }: Pick<Awaited<ReturnType<typeof openTestHost>>, 'data'>, folder: string) {
  const path = join(folder, 'library.db');
  new DatabaseSync(path).close();
  const { id } = await data('connections.create', {
    ...{ id: crypto.randomUUID(), connectorId: 'sql-sqlite', label: 'Library' },
    databaseConfiguration: { engine: 'sqlite', path },
  });
  const { revision: expectedRevision } = await data('database.test', { id, expectedRevision: 1 });
  await data('connections.access.approve', { id, capabilities, confirm: true, expectedRevision });
  return id;
}

/** A database that the user lets agents ask, and an agent for it. What it finds is "magic". */
async function openLibrary() {
  vi.stubEnv('NODE_OPTIONS', programSources);
  const host = await openWorkingHost();
  const id = await openDatabase(host, host.home);
  const createAgent = (name: string, connections: readonly object[] = []) =>
    host.createAgent({ name, resourceSelection: { tools, plugins: [], skills: [], connections } });
  const query = (sql = "SELECT 'mag' || 'ic'") => ({ call: 'database_query', arguments: { id, sql } });
  const reader = await createAgent('Reader', [{ connectionId: id, capabilities }]);
  const answers = () => host.provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  return { ...host, id, createAgent, query, reader, answers };
}

const request = (operation: string, input: object) => [{ call: 'ruruvevev', arguments: { operation, input } }];
const report = { path: 'report.md', content: 'It says magic.', pathBase: 'shared' };

test('what an agent has made of an account is shown to nobody without it, by whatever road', async () => {
  const { data, home, id, provider, createAgent, query, reader, answers, begin, ended, revisionOf } =
    await openLibrary();
  provider.script([query()], [{ text: 'It says magic.' }]);
  const executionId = await begin(reader);
  await ended(executionId);
  provider.script([{ call: 'write_output', arguments: report }], [{ text: 'Written.' }]);
  await ended(await begin(reader)); // it knows that from the conversation alone

  const encoded = Buffer.from(report.content).toString('base64');
  const look = async (agentId: string) => {
    provider.script(
      request('output.list', {}),
      [{ call: 'ls', arguments: { path: join(home, 'output') } }],
      ...['execution.output', 'execution.status', 'execution.cancel'].map((operation) =>
        request(operation, { executionId: ` ${executionId} ` }),
      ),
      request('execution.inspect', { executionId, section: 'record' }),
      ...['output.read', 'output.preview'].map((operation) => request(operation, { path: 'report.md' })),
      [{ call: 'read', arguments: { path: join(home, 'output/report.md') } }],
      [{ text: 'Done.' }],
    );
    await data('agents.newSession', { agentId });
    await ended(await begin(agentId));
    return answers().map(({ text }) => text.replace(encoded, report.content));
  };
  const [list, names, ...shown] = await look(reader);
  expect(list).toContain('report.md');
  expect(names).toBe('report.md');
  expect(shown).toEqual(shown.map(() => expect.stringContaining('magic')));

  const probe = async (agentId: string) => {
    const edit = { ...report, mode: 'edit', find: 'magic', content: '-', expectedMatches: 2 };
    provider.script([{ call: 'write_output', arguments: edit }], [{ text: 'Done.' }]);
    await ended(await begin(agentId));
    return answers().at(-1)?.text;
  };
  expect(await probe(reader)).toContain('found 1');
  const other = await createAgent('Other');
  expect(await probe(other)).toContain('may not read');

  const [otherList, otherNames, ...refused] = await look(other);
  expect(otherList).toContain('report.md');
  expect(otherNames).toBe('report.md');
  expect(refused.join()).not.toContain('magic');
  expect(refused.slice(0, -1)).toEqual(
    refused.slice(1).map(() => expect.stringMatching(/Agent Settings|only work of your own/)),
  );
  expect(refused.at(-1)).toContain('not approved');

  await data('connections.access.revoke', { id, expectedRevision: await revisionOf(id) });
  expect((await look(reader)).join()).not.toContain('magic');
});

test('a conversation about an account does not go on with a model in the open', async () => {
  const { ask, data, directory, id, provider, query, reader, begin, ended } = await openLibrary();
  provider.script([query()], [{ call: 'write_output', arguments: report }], [{ text: 'It says magic.' }]);
  await ended(await begin(reader));
  const target = { id: reader, name: 'Reader', kind: 'agent' };
  const activation = { target, intent: 'activation', prompt: 'Look.', activationScope: 'schedule:daily' };
  provider.script([query()], [{ text: 'It says magic.' }]);
  const scheduled = await data('execution.start', activation);
  await ended(scheduled.id);

  await writeModelsFile(piPaths(directory).agentDir, provider.url, [{ id: 'lab' }]);
  const { sessionId: expectedSessionId } = await data('agents.state', { agentId: reader });
  const message = { target, prompt: 'What did it say?', expectedSessionId };
  expect(await ask('execution.start', message)).toMatchObject({
    error: { code: 'AGENT_PROTECTED', message: expect.stringContaining('or start a new chat') },
  });
  expect((await data('agents.state', { agentId: reader })).sessionId).toBe(expectedSessionId);

  const connectionSources = [{ connectionId: id, capabilities }];
  const agent = runningAgent({ agentId: 'create-agent', connectionSources });
  expect(await ask('execution.start', { target, prompt: 'It says magic.' }, { agent })).toMatchObject({
    error: { code: 'AGENT_PROTECTED', message: expect.stringContaining('This request holds data') },
  });

  const before = provider.requests.length;
  const looks = [request('output.list', {}), request('output.read', { path: 'report.md' }), [{ text: 'Nothing.' }]];
  provider.otherwise(({ messages }) => {
    const since = messages.length - 1 - messages.findLastIndex(({ role }) => role === 'user');
    return looks[since] ?? [];
  });
  const fresh = await data('execution.start', activation);
  expect(fresh.sessionId).not.toBe(scheduled.sessionId);
  expect(await ended(fresh.id)).toMatchObject({ status: 'succeeded' });
  await data('agents.newSession', { agentId: reader });
  for (const _turn of ['first', 'second'])
    expect(await ended(await begin(reader))).toMatchObject({ status: 'succeeded' });
  const told = JSON.stringify(provider.requests.slice(before).map(({ messages }) => messages));
  expect(told).not.toContain('report.md');
  expect(told).toContain('This holds data of connected accounts');
  expect(told).not.toContain('magic');
});

test('with a model in the open, an agent works on with its own files and hears of no others', async () => {
  const { data, directory, home, provider, query, reader, createAgent, answers, begin, ended } = await openLibrary();
  const run = async (agentId: string, ...calls: [call: string, input: Record<string, unknown>][]) => {
    provider.script(...calls.map(([call, input]) => [{ call, arguments: input }]), [{ text: 'Done.' }]);
    await data('agents.newSession', { agentId });
    await ended(await begin(agentId));
    return answers().map(({ text }) => text);
  };
  await run(
    reader,
    ['database_query', query().arguments],
    ['write_output', { ...report, path: 'magic.md' }],
    ['write_output', { ...report, path: 'all/magic.md' }],
  );
  await writeModelsFile(piPaths(directory).agentDir, provider.url, [{ id: 'lab' }]);

  const other = await createAgent('Other');
  const note = { path: 'work/note.txt', content: 'Tea.' };
  const seen = await run(
    other,
    ['write_output', { ...report, path: 'all/tea.md', content: 'Tea.' }],
    ['ruruvevev', { operation: 'output.list', input: {} }],
    ['ls', { path: join(home, 'output') }],
    ['ls', { path: join(home, 'output/all') }],
    ['write', note],
  );
  expect(seen[1]).toContain('"path":"all"');
  expect(seen[1]).not.toContain('magic');
  expect(seen.slice(2, 4)).toEqual(['all/', 'tea.md']);
  expect(await run(other, ['read', { path: note.path }])).toEqual([note.content]);

  const uploads = join(home, `agents/Reader-${reader}/work/uploads`);
  await mkdir(uploads, { recursive: true });
  await writeFile(join(uploads, 'letter.txt'), 'Tea.');
  expect(await run(reader, ['find', { pattern: '*.txt' }])).toEqual(['work/uploads/letter.txt']);
});

test('an agent goes on when its account is set up anew, and keeps what is not of the account when that is gone', async () => {
  const { data, home, id, provider, query, reader, answers, begin, ended, revisionOf, approve } = await openLibrary();
  const run = async (agentId: string, ...steps: Parameters<typeof provider.script>) => {
    provider.script(...steps, [{ text: 'Done.' }]);
    const executionId = await begin(agentId);
    expect(await ended(executionId)).toMatchObject({ status: 'succeeded' });
    return answers().map(({ text }) => text);
  };
  const write = (path: string, content: string) => [
    { call: 'write_output', arguments: { path, content, pathBase: 'shared' } },
  ];
  const read = (path: string) => [{ call: 'read', arguments: { path: join(home, 'output', path) } }];
  await run(reader, write('plan.md', 'Ask for the word.'));
  await run(reader, [query()], write(report.path, report.content));
  const { sessionId } = await data('agents.state', { agentId: reader });

  const path = join(home, 'moved.db');
  new DatabaseSync(path).close();
  const databaseConfiguration = { engine: 'sqlite', path };
  await data('connections.configure', { id, expectedRevision: await revisionOf(id), databaseConfiguration });
  expect((await run(reader, read(report.path))).at(-1)).toContain('not approved');
  await data('database.test', { id, expectedRevision: await revisionOf(id) });
  await approve(id, capabilities);
  expect((await run(reader, read(report.path))).at(-1)).toBe(report.content);
  expect((await data('agents.state', { agentId: reader })).sessionId).toBe(sessionId);

  const schedule = {
    ...{ id: crypto.randomUUID(), agentId: reader, name: 'Daily', prompt: 'Look.', collectionMode: 'instructions' },
    ...{ firstRunAt: '2100-01-01T08:00:00Z', timeZone: 'UTC', recurrence: 'daily', intervalMinutes: 60 },
  };
  const handOver = request('agents.handoff', { targetId: reader, context: 'Every day.' });
  const [refused] = await run('dar-idovad', request('schedules.create', schedule), handOver);
  expect(refused).toContain('with agents.handoff');
  expect((await run(reader, request('schedules.create', schedule))).at(-1)).toContain('"ok":true');

  const { impact } = await data('connections.removal.preview', { id, kind: 'connection' });
  await data('connections.removal.commit', { id, kind: 'connection', impact, confirm: true });
  const left = await run(reader, write('new.md', 'A new plan.'), ...['new.md', 'plan.md', report.path].map(read));
  expect(left.slice(-3)).toEqual(['A new plan.', 'Ask for the word.', expect.stringContaining('not approved')]);
});

test('what a run has not read to the end is forgotten with it', async () => {
  vi.stubEnv('NODE_OPTIONS', programSources);
  const host = await openTestHost();
  const id = await openDatabase(host, host.directory);
  const target = { id: 'dar-idovad', name: 'Ask', kind: 'ask' };
  const { id: executionId } = await host.data('execution.start', { target, prompt: 'Count.' });
  const worker = await host.started();

  const agent = runningAgent({ agentId: target.id, executionId });
  const sql =
    'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 9) SELECT hex(zeroblob(1000)) FROM n';
  const { nextCursor: cursor } = await host.data('database.query', { id, sql }, { agent });
  const goOn = () => host.ask('database.result', { id, cursor }, { agent });
  expect(await goOn()).toMatchObject({ ok: true });
  worker.say({ type: 'completed' });
  await expect.poll(goOn).toMatchObject({ error: { message: expect.stringContaining('result-unavailable') } });
});

test('a model that reviews an agent reads of its accounts as long as the user allows it', async () => {
  const { data, id, provider, query, reader, begin, ended, revisionOf } = await openLibrary();
  provider.script([query()], [{ text: 'It says magic.' }]);
  await ended(await begin(reader));
  const review = async () => {
    provider.script([{ text: '{"reviewSummary":"Fine."}' }]);
    await data('agents.improvements.evolve', { agentId: reader });
    return provider.requests.at(-1)?.prompt;
  };
  expect(await review()).toContain('Output/Detail: It says magic.');
  await data('connections.access.revoke', { id, expectedRevision: await revisionOf(id) });
  const prompt = await review();
  expect(prompt).toContain('Output/Detail: (left out');
  expect(prompt).not.toContain('magic');
});
