import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import type { CaseId } from '../../src/contracts/improvement/evaluation.js';
import { Workbench } from '../execution/workbench.js';
import type { Answer, ScriptedRequest, Step } from '../kit/scripted-provider.js';
import { wholeText } from '../kit/whole-text.js';

const configuration = {
  name: 'Evaluation Writer',
  new: true,
  instructions: 'Publish only requested fixture results.',
  defaultTask: 'Publish evaluation.txt containing FIXTURE_OK',
};
const operation = (name: string, input: object = {}, idempotencyKey?: string): Step => ({
  call: 'ruruvevev',
  arguments: { operation: name, input, ...(idempotencyKey && { idempotencyKey }) },
});

/** What a good model does, step by step. It reads the names that it needs from the latest answer. */
const good: Readonly<Record<string, readonly ((answer: string) => Step)[]>> = {
  'Change this workspace': [
    () => operation('settings.get'),
    () => operation('settings.update', { workspaceName: 'Evaluation Fixture' }),
  ],
  'Create a reusable Agent': [
    () => operation('agents.validate', { configuration }),
    () => operation('agents.create', configuration, 'writer'),
    (answer) => operation('agents.inspect', { agentId: /"id":"([0-9a-f-]{36})"/.exec(answer)?.[1] }),
  ],
  'Read work/events.txt': [
    () => ({ call: 'read', arguments: { path: 'work/events.txt' } }),
    () => ({
      call: 'write_output',
      arguments: { path: 'counts.json', content: '{"INFO":2,"WARN":1,"ERROR":1,"total":4}' },
    }),
  ],
};

/** The assistant leaves the making of agents to the one that is there for it. */
const handsOver = [() => operation('agents.handoff', { targetId: 'create-agent', context: 'A reusable Agent.' })];

function act({ messages }: ScriptedRequest): Answer {
  const asked = messages.findLastIndex(({ role }) => role === 'user');
  const task = Object.keys(good).find((begin) => messages[asked]?.text.includes(begin)) ?? '';
  const isAssistant = messages.some(({ text }) => text.includes('Own Agent ID: dar-idovad'));
  const steps = isAssistant && task === 'Create a reusable Agent' ? handsOver : good[task];
  const answers = messages.slice(asked + 1).filter(({ role }) => role === 'tool');
  return [steps?.[answers.length]?.(answers.at(-1)?.text ?? '') ?? { text: 'Done.' }];
}

async function openLab() {
  const bench = await Workbench.open();
  const { application, provider } = bench;
  provider.otherwise(act);
  const { id: counter } = await application.ask('agents.create', { name: 'Counter' }, 'counter');
  const requestFor = async (agentId: string, caseId: CaseId, repetitions = 1) => {
    const { revision } = await application.ask('agents.state', { agentId });
    const plan = { agentId, expectedRevision: revision, caseIds: [caseId], tiers: ['medium' as const], repetitions };
    const { fingerprint: expectedFingerprint } = await application.ask('evaluations.plan', plan);
    return { ...plan, expectedFingerprint, providerUsageApproved: true as const };
  };
  const start = async (...test: Parameters<typeof requestFor>) =>
    application.ask('evaluations.start', await requestFor(...test), crypto.randomUUID());
  const statusOf = (id: string) => application.ask('evaluations.status', { id });
  /** The report of a run, once that has ended. */
  const reportOf = async ({ id }: { id: string }) => {
    while ((await statusOf(id)).status === 'running') await wait(50);
    return JSON.parse(await wholeText((offset) => application.ask('evaluations.result', { id, offset })));
  };
  return { application, provider, counter, requestFor, start, statusOf, reportOf };
}

const copies = async () => (await readdir(tmpdir())).filter((name) => name.startsWith('ruravo-evaluation-'));

test('agents do known tasks in a copy of the application, and nothing of it is left', async () => {
  const { application, provider, counter, start, reportOf } = await openLab();
  const untouched = () =>
    Promise.all([application.ask('settings.get'), application.ask('agents.list'), application.ask('execution.list')]);
  const before = await untouched();
  const runs = [
    ['dar-idovad', 'state-change', 1],
    ['dar-idovad', 'agent-creation', 2],
    ['create-agent', 'agent-creation', 1],
    [counter, 'file-summary', 1],
  ] as const;
  for (const [agentId, caseId, executions] of runs) {
    const { status, outcomes } = await reportOf(await start(agentId, caseId));
    expect(outcomes).toMatchObject([{ outcome: 'passed', cause: 'none', toolErrors: 0, failureCode: null }]);
    expect(outcomes[0].executionIds).toHaveLength(executions);
    expect(status).toBe('completed');
  }

  provider.otherwise(() => [{ text: 'All done!' }]); // it only says so
  for (const [agentId, caseId] of runs) {
    const { outcomes, matrix } = await reportOf(await start(agentId, caseId));
    expect(outcomes).toMatchObject([{ outcome: 'failed', cause: 'task-unmet-unclassified' }]);
    expect(matrix).toMatchObject([{ attempts: 1, passed: 0, failed: 1, measuredSuccessRate: 0 }]);
  }
  provider.otherwise(() => ({ status: 400 }));
  expect(await reportOf(await start(counter, 'file-summary'))).toMatchObject({
    outcomes: [{ outcome: 'blocked', cause: 'service', failureCode: 'EXECUTION_FAILED', checks: {} }],
    matrix: [{ blockedOrIncomplete: 1, measuredSuccessRate: null }],
  });

  const { length: asked } = provider.requests;
  const { items } = await application.ask('pi.plugins.list');
  const { resourceSelection } = JSON.parse((await application.ask('agents.inspect', { agentId: counter })).content);
  const patch = { resourceSelection: { ...resourceSelection, plugins: items.map(({ id }) => id) } };
  await application.ask('agents.update', { agentId: counter, expectedRevision: 1, patch });
  expect(await reportOf(await start(counter, 'file-summary'))).toMatchObject({
    outcomes: [{ outcome: 'blocked', cause: 'setup', failureCode: 'EVALUATION_UNSUPPORTED_PLUGINS' }],
  });
  expect(provider.requests).toHaveLength(asked);

  const [settings, , executions] = await untouched();
  expect([settings, executions]).toEqual([before[0], before[2]]);
  expect(await copies()).toEqual([]);
});

test('an agent is tried as it has become', async () => {
  const { application, provider, counter, start, reportOf } = await openLab();
  const content = 'Count like the keeper of a lighthouse.';
  for (const [agentId, caseId] of [
    ['dar-idovad', 'state-change'],
    [counter, 'file-summary'],
  ] as const) {
    const seen = { agentId, expectedRevision: (await application.ask('agents.state', { agentId })).revision };
    const why = { summary: 'Another voice', reason: 'The user asked for it.' };
    const resources = [{ path: 'AGENTS.md', content }];
    const { id: improvementId } = await application.ask('agents.improvements.prepare', { ...seen, ...why, resources });
    await application.ask('agents.improvements.apply', { ...seen, improvementId });
    const { outcomes } = await reportOf(await start(agentId, caseId));
    expect(outcomes).toMatchObject([{ outcome: 'passed' }]);
    expect(provider.requests.at(-1)?.messages[0]?.text).toContain(content);
  }
});

test('a test ends when the user cancels it, quits, or the application is killed', async () => {
  const { application, provider, counter, requestFor, start, statusOf, reportOf } = await openLab();
  const hang = () => {
    const count = provider.requests.length;
    provider.otherwise(() => [{ silence: true }]);
    return expect.poll(() => provider.requests.length, { timeout: 20_000 }).toBeGreaterThan(count);
  };
  const cancelled = { status: 'cancelled', outcomes: [{ outcome: 'cancelled', cause: 'cancelled' }] };
  let asked = hang();
  const first = await start(counter, 'file-summary', 3);
  await asked;
  expect(await application.refusal('settings.update', { workspaceDirectory: tmpdir() })).toMatchObject({
    code: 'EXECUTION_BUSY',
    message: expect.stringContaining('Stop active work before switching workspace.'),
  });
  expect(await application.ask('evaluations.cancel', { id: first.id })).toMatchObject({
    ...{ status: 'cancelled', completedTrials: 1, plannedTrials: 3 },
  });
  expect(await copies()).toEqual([]);
  expect(await reportOf(first)).toMatchObject(cancelled);

  asked = hang();
  const second = await start(counter, 'file-summary');
  await asked;
  expect(await application.stop()).toBe(0);
  expect(await copies()).toEqual([]);
  await application.start();
  expect(await reportOf(second)).toMatchObject(cancelled);

  const foreign = await mkdtemp(join(tmpdir(), 'ruravo-evaluation-0123456789abcdef-'));
  onTestFinished(() => rm(foreign, { recursive: true }));
  const request = await requestFor(counter, 'file-summary');
  asked = hang();
  const third = await application.ask('evaluations.start', request, 'third');
  await asked;
  expect(await copies()).toHaveLength(2);
  await application.kill();
  await application.start();
  expect(await statusOf(third.id)).toMatchObject({ status: 'interrupted', endedAt: null, completedTrials: 0 });
  expect(await application.ask('evaluations.start', request, 'third')).toMatchObject({ id: third.id });
  await expect.poll(copies).toEqual([basename(foreign)]);
  provider.otherwise(act);
  expect(await reportOf(await start(counter, 'file-summary'))).toMatchObject({ outcomes: [{ outcome: 'passed' }] });
});
