import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { ExecutionSnapshot } from '../../formats/execution-snapshot.js';
import { createTestInvoker, type noRecords, type TestRequest } from './invoker.fixture.js';

const agent = {
  ...{ id: '', name: 'create-agent', ownership: 'system', directory: '/agents/a', defaultTask: '', inputs: [] },
  createdAt: '2026-01-01',
};

/** Whether "Create agent" may do that when its user answers so in the conversation. */
async function isWanted(request: TestRequest, usersWords: string, question = '', agentName = 'Coder') {
  const turn = { id: 'earlier', agentId: 'create-agent', sessionId: 'chat', status: 'succeeded', endedAt: '' } as const;
  const { ask } = createTestInvoker({
    agents: {
      get: async (id) =>
        ({ ...agent, id, ...(id === 'other' && { name: agentName, bash: true }) }) as unknown as AgentRecordSchema,
      list: async () => [],
      recordResourceSources: async () => ({}) as AgentRecordSchema,
    },
    records: {
      list: async () => ({
        executions: [{ ...turn, startedAt: '2026-01-02' }],
        ...{ nextOffset: null, complete: true, incomplete: 0 },
      }),
      readSnapshot: async () => ({ context: { actsForUser: true, usersWords: 'Help me.' } }) as ExecutionSnapshot,
      find: async () => ({ tools: [], text: question }) as unknown as Awaited<ReturnType<typeof noRecords.find>>,
    },
  });
  return (await ask(request, { as: 'create-agent', sessionId: 'chat', usersWords })).ok;
}

const work: TestRequest = ['schedules.create', { agentId: 'other' }];
const creation = (packages: string[] = []): TestRequest => [
  'agents.create',
  { name: 'New', coding: { projectDirectory: '/work/site', packages, skills: [], extensions: [] } },
];

test.each<[question: string, reply: string, request: TestRequest, allowed: boolean]>([
  ['Shall **Coder** do it every morning?', 'yes, do that', work, true],
  ['Soll Coder das jeden Morgen machen?', 'Ja, mach das.', work, true],
  ['要讓Coder每天早上做這件事嗎？', '好，就這樣做', work, true],
  ['Shall Coder do it?', 'Please don’t.', work, false],
  ['Soll Coder das machen?', 'Bitte nicht!', work, false],
  ['要讓Coder做嗎？', '不好', work, false],
  ['Shall Coder do it?', 'What else can you do?', work, false],
  ['Shall Coder do it?', 'Please tell me the weather.', work, false],
  ['要讓Coder做嗎？', '什麼是好的', work, false],
  ['Coder is there.\n\nIt rains.\n\nShall I go on?', 'Yes.', work, false],
  ['I would make this:\n- Project: `/work/site`\n\nShall I go ahead?', 'Sure, go ahead.', creation(), true],
  ['Shall it use npm:tools in /work/site?', 'Yes.', creation(['npm:tools']), false],
])('"%s" "%s": %j → %s', async (question, reply, request, allowed) => {
  expect(await isWanted(request, reply, question)).toBe(allowed);
});

test.each([
  ['Bookkeeper', 'Let the bookkeeping agent do this every morning.', true],
  ['Buchhaltung', 'Lass den Buchhaltungs-Agenten das jeden Morgen machen.', true],
  ['記帳助手', '讓記帳助手每天早上做這個', true],
  ['Creative', 'Make a new agent, please, not like the agent that I create agents with.', false],
  ['Agent', 'Make an agent for my garden.', false],
  ['助手', '請幫我做一個助手', false],
])('who is called for: %s, "%s" → %s', async (name, words, allowed) => {
  expect(await isWanted(work, words, '', name)).toBe(allowed);
});
