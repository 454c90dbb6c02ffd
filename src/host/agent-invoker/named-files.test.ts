import { expect, test } from 'vitest';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { createTestInvoker, noRecords, type TestRequest, type TestRun } from './invoker.fixture.js';

const analysis: TestRequest = ['syslog.analyze', { path: 'logs/site.log' }];
const move: TestRequest = ['settings.update', { outputDirectory: '/work/reports' }];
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
  ['named a message before', move, { as: 'dar-idovad', sessionId: 'first' }, true],
  ['named in another conversation', move, { as: 'dar-idovad', sessionId: 'second' }, false],
  ['added while it runs', memory, { added: 'Go on; remember: no tabs.' }, true],
])('%s: %j, %j → %s', async (_, request, run, expected) => {
  expect(await isLetThrough(request, run)).toBe(expected);
});

test('what an agent has asked for names nothing', async () => {
  expect(await isLetThrough(analysis, { sessionId: 'first' }, false)).toBe(false);
});
