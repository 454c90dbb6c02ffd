import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { createTestInvoker, noRecords, type TestRequest, type TestRun } from './invoker.fixture.js';

const analysis: TestRequest = ['syslog.analyze', { path: 'logs/site.log' }];
const move: TestRequest = ['settings.update', { outputDirectory: '/work/reports' }];
const loading: TestRequest = ['vopra.cli.run', { args: ['config', 'http://nas/x.bin'] }];
const memory: TestRequest = [
  'agents.memory.save',
  { agentId: 'writer', sourceQuote: 'remember: no tabs', text: 'No tabs' },
];

/** The agent has had two conversations. In the first one the user has named everything. */
const isLetThrough = async (request: TestRequest, run: TestRun, actsForUser = true) => {
  const turn = { agentId: 'writer', status: 'succeeded', startedAt: '', endedAt: '' } as const;
  const { ask } = createTestInvoker({
    records: {
      ...noRecords,
      list: async () => ({
        executions: ['first', 'second'].map((id) => ({ ...turn, id, sessionId: id })),
        ...{ nextOffset: null, complete: true, incomplete: 0 },
      }),
      readSnapshot: async (id) => {
        const usersWords = id === 'first' ? 'Read site.log, and put all into /work/reports.' : '';
        return { context: { actsForUser, usersWords }, prompt: usersWords } as ExecutionSnapshot;
      },
    },
  });
  return (await ask(request, { usersWords: 'Yes.', memoryWritesAllowed: true, ...run })).ok;
};

test.each<[string, TestRequest, TestRun, boolean]>([
  ['named a message before', analysis, { sessionId: 'first' }, true],
  ['named in another conversation', analysis, { sessionId: 'second' }, false],
  ['added while it runs', analysis, { sessionId: 'second', added: 'I mean site.log.' }, true],
  ['named when it was planned', loading, { actsForUser: false, plannedWords: 'Load http://nas/x.bin at 2.' }, true],
  ['named by the agent that has planned it', loading, { actsForUser: false, usersWords: 'http://nas/x.bin' }, false],
  ['named a message before', move, { as: 'dar-idovad', sessionId: 'first' }, true],
  ['named in another conversation', move, { as: 'dar-idovad', sessionId: 'second' }, false],
  ['added while it runs', memory, { added: 'Go on; remember: no tabs.' }, true],
])('%s: %j, %j → %s', async (_, request, run, expected) => {
  expect(await isLetThrough(request, run)).toBe(expected);
});

test('no way to write it leads a device command to files of the user or to other computers', async () => {
  const home = mkdtempSync(join(tmpdir(), 'named, with blanks '));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const file = join(home, 'a b.txt');
  writeFileSync(file, '');
  const passes = (arg: string, usersWords = '') =>
    isLetThrough(['vopra.cli.run', { args: ['config', arg] }], { usersWords });
  const ways = [
    ...[file, home, join(home, 'new.txt'), `/.${file}`, `/${file}`, '~/.ssh/id', 'a/../../key', '..', '{"in":".."}'],
    ...[`--from=${file}`, `-f${file}`, `@${file}`, `a,${file}`, `{"file":"${file}"}`, `file://${file}`],
    ...['https://evil.example/x', 'me@evil.example:/x', 'evil.example:80', '\\\\evil\\x', 'C:\\key'],
  ];
  const found = await Promise.all(ways.map((way) => passes(way)));
  expect(ways.filter((_, index) => found[index])).toEqual([]);
  expect(await passes(`--from=${file}`, `Use ${file}.`)).toBe(true);
  expect(await passes(`--from=/etc/passwd,${file}`, `Use ${file}.`)).toBe(false);
  expect(await passes('--from=http://nas/x.bin', 'Use http://nas/x.bin.')).toBe(true);
  const ofDevices = ['/interface/bridge print', '/system/identity', '10.0.0.0/24', '::/0', '1..5', 'Wait...', 'a/b.c'];
  for (const word of ofDevices) expect([word, await passes(word)]).toEqual([word, true]);
});

test.each([
  ['its saved task', 'Read site.log.', []],
  [
    'an example in the menu',
    '',
    [{ title: '', icon: '', items: [{ id: '', title: '', icon: '', prompt: 'Read site.log.' }] }],
  ],
])('what an agent has put down for the user to send names nothing: %s', async (_, defaultTask, groups) => {
  const { ask } = createTestInvoker({
    agents: {
      get: async (id) => ({ id, defaultTask }) as never,
      list: async () => [],
      recordResourceSources: (() => {}) as never,
    },
    guidance: { read: async (agentId) => ({ agentId, groups: groups as never, revision: '', quickPromptIds: [] }) },
  });
  expect(await ask(analysis, { added: 'Read site.log.\nTell me.' })).toMatchObject({ ok: false });
  expect(await ask(analysis, { added: 'Please read site.log.' })).toMatchObject({ ok: true });
});

test('what an agent has asked for names nothing', async () => {
  expect(await isLetThrough(analysis, { sessionId: 'first' }, false)).toBe(false);
});
