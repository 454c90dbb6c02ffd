import { expect, test } from 'vitest';
import { createTestInvoker, databaseAccount, type TestRequest } from './invoker.fixture.js';

const connectionSources = [{ connectionId: databaseAccount, capabilities: ['database.read'] }];
const run = crypto.randomUUID();
const evidence = `.ruravo-syslog/evidence/${'0'.repeat(32)}.json`;
const ability = { summary: 'Answers Ada', limitations: '', status: 'observed', revision: 1, updatedAt: null };
const replies: Readonly<Record<string, unknown>> = {
  'agents.specialists': { specialists: [{ id: 'reader', name: 'Reader', capability: ability }], complete: true },
  'agents.capabilities.read': { agentId: 'reader', summary: 'Answers Ada' },
  'syslog.review': { items: [{ candidateId: 'c1', priorDecision: { reason: 'Ada', receiptId: `${run}:key` } }] },
  'agents.list': { agents: [{ id: 'reader', name: 'Ada' }, { id: 'writer' }] },
  'connectors.drafts': { drafts: [{ definition: { id: 'ada', label: 'Ada' } }, { definition: { id: 'tea' } }] },
  'agents.handoff': { handoff: { target: { id: 'reader', name: 'Ada' } } },
  'syslog.save': { path: evidence },
};

/** An application whose agents write for each other, and whose models may not hear of accounts. */
function openOffice() {
  const traced = new Map<string, typeof connectionSources>();
  const note = (texts: readonly string[]) => texts.forEach((text) => void traced.set(text, connectionSources));
  const { ask } = createTestInvoker({
    traces: {
      add: async (_place, texts) => note(texts),
      among: async (texts) => new Map([...traced].filter(([text]) => texts.has(text))),
      during: async (_place, texts, _sources, write) => {
        note(texts);
        return write();
      },
    },
    invoke: async (request) => {
      const { operation } = request as { operation: string };
      return { envelope: { ok: true, data: replies[operation] ?? {} }, text: '' };
    },
  });
  return { traced, ask };
}
const leftOut = expect.stringContaining('behind HTTPS');

test('what an agent says of its abilities after work with accounts is told only to who asks for it', async () => {
  const { ask, traced } = openOffice();
  const update = {
    ...{ agentId: 'reader', expectedRevision: 0, summary: 'Answers Ada', evidenceCallIds: ['call'] },
    executionId: crypto.randomUUID(),
  };
  const list: TestRequest = ['agents.specialists'];
  expect(await ask(list)).toEqual({ ok: true, data: replies['agents.specialists'] });
  await ask(['agents.capabilities.update', update], { as: 'reader', connectionSources });
  expect([...traced.keys()]).toEqual(['ability reader']);
  expect(await ask(list)).toEqual({
    ok: true,
    data: { specialists: [{ id: 'reader', name: 'Reader' }], complete: true },
  });
  const read = await ask(['agents.capabilities.read', { agentId: 'reader' }]);
  expect(read).toEqual({ ok: true, data: { agentId: 'reader', leftOut } });
});

test.each<[string, TestRequest, unknown]>([
  ['agent reader', ['agents.list'], { agents: [{ id: 'reader', leftOut }, { id: 'writer' }] }],
  ['agent reader', ['agents.capabilities.read', { agentId: 'reader' }], { agentId: 'reader', leftOut }],
  ['ada', ['connectors.drafts'], { drafts: [{ definition: { leftOut } }, { definition: { id: 'tea' } }] }],
  ['agent reader', ['agents.handoff', { targetId: 'reader' }], { handoff: { target: { id: 'reader', leftOut } } }],
  [
    run,
    ['syslog.review', { runId: crypto.randomUUID() }],
    { items: [{ candidateId: 'c1', priorDecision: { receiptId: `${run}:key`, leftOut } }] },
  ],
])('a model in the open gets replies without %s', async (text, request, data) => {
  const { ask, traced } = openOffice();
  expect(await ask(request)).toEqual({ ok: true, data: replies[request[0]] });
  traced.set(text, connectionSources);
  expect(await ask(request)).toEqual({ ok: true, data });
});

test('nor does it read the names of files that hold account data', async () => {
  const entries = ['agents/reader', 'agents/reader/Ada.md', 'agents/reader/tea.md'].map((path) => ({ path }));
  const { ask } = createTestInvoker({
    outputs: {
      connectionSources: async () => connectionSources,
      pathsOfAccounts: async (_place, paths) => paths.filter((path) => path.endsWith('Ada.md')),
      published: async () => [],
    },
    invoke: async () => ({ envelope: { ok: true, data: { entries } }, text: '' }),
  });
  expect(await ask(['output.list'])).toEqual({ ok: true, data: { entries: [entries[0], entries[2]] } });
});

test('nor does it read the evidence of such a review, in however many files that lies', async () => {
  const { ask } = openOffice();
  const decision = { candidateId: 'c1', patternDecision: 'ignore', reason: 'Ada', comparedPatternIds: [] };
  const save = { runId: run, finalize: false, evidence: [], decisions: [decision] };
  expect(await ask(['syslog.save', save], { connectionSources })).toMatchObject({ ok: true });
  const part = evidence.replace('.json', '-evidence-1.json');
  for (const path of [evidence, part]) {
    expect(await ask(['syslog.evidence.read', { path }])).toMatchObject({ error: { message: leftOut } });
  }
});

test('an account is named for all agents, so whoever knows of others connects it without a name', async () => {
  const { ask, passed } = createTestInvoker();
  const account = { connectorId: 'sql-sqlite', label: 'PIN 4711' };
  await ask(['connections.connect', account]);
  await ask(['connections.connect', account], { connectionSources });
  const connected = { connectorId: account.connectorId, agentId: 'writer' };
  expect(passed.map(({ input }) => input)).toEqual([{ ...connected, label: account.label }, connected]);
});
