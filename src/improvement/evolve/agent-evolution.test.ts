import { join } from 'node:path';
import { expect, test } from 'vitest';
import { writeModelsFile } from '../../../tests/kit/scripted-provider-models.js';
import { runningAgent } from '../../contracts/call.fixture.js';
import { piPaths } from '../../contracts/paths.js';
import { openTestHost } from '../../host/host.fixture.js';
import { observation, skill } from './observation.fixture.js';

type Host = Awaited<ReturnType<typeof openTestHost>>;

async function openWithCounter(options: Parameters<typeof openTestHost>[0] = {}) {
  const host = await openTestHost(options);
  const agentId = await host.createAgent({ name: 'Counter', instructions: 'Count the lines.' });
  const proposals = async () => (await host.data('agents.improvements.list', { agentId })).improvements;
  const evolve = (input: object = {}) => host.ask('agents.improvements.evolve', { agentId, ...input });
  return { host, agentId, proposals, evolve };
}

/** The question that the model gets for a review, and a way to answer it. */
async function asked(host: Host, count = 1) {
  const worker = await host.started(count);
  const { prompt = '', target } = worker.started.at(-1) ?? {};
  const answer = (fields: object = {}) => {
    worker.say({ type: 'text', delta: JSON.stringify({ reviewSummary: 'Counts each line once.', ...fields }) });
    worker.say({ type: 'completed' });
  };
  return { worker, prompt, target, answer };
}
const better = { updatedAgentsMd: 'Count each line of the list once, then say the number.' };
const failed = (code: string, detail = '') => ({
  ok: false,
  error: { code, message: expect.stringContaining(detail) },
});

test('a run that went wrong leads to a proposal', async () => {
  const { host, agentId, evolve } = await openWithCounter();
  const target = { id: agentId, name: 'Counter', kind: 'agent' };
  await host.data('execution.start', { target, prompt: 'How many lines are in the list?' });
  const run = await host.started();
  run.say({ type: 'text', delta: 'There are 3 lines.' });
  run.say({ type: 'completed' });
  await expect.poll(() => host.data('execution.status')).toMatchObject({ status: 'succeeded' });

  const review = evolve({ request: 'It counts one line too few.' });
  const { prompt, target: reviewer, answer } = await asked(host, 2);
  expect(reviewer).toMatchObject({ id: expect.stringMatching(`^evolve-${agentId}-`), kind: 'ask' });
  expect(prompt).toContain('Task/Input: How many lines are in the list?');
  expect(prompt).toContain('Output/Detail: There are 3 lines.');
  answer(better);
  expect(await review).toMatchObject({
    data: {
      mutated: true,
      summary: 'Counts each line once.',
      plan: { operators: ['LLMBashEvolve', 'HighProfileLLM (openai/lab)'] },
      verdict: { accept: false, reason: 'unverified_static_change' },
      changedResources: ['AGENTS.md'],
      improvement: { status: 'prepared', summary: 'Counts each line once.' },
      applied: null,
    },
  });
  expect((await host.data('resources.read', { agentId, path: 'AGENTS.md' })).content).toBe('Count the lines.');
});

test.each([
  ['the user asks for advice', { reviewOnly: true }, better],
  ['the user says so', { request: 'Review\n ONLY, please' }, better],
  ['the model sees no reason', {}, { ...better, reviewOnly: true }],
])('nothing is stored when %s', async (_, input, answer) => {
  const { host, evolve, proposals } = await openWithCounter();
  const review = evolve(input);
  (await asked(host)).answer(answer);
  const { data } = (await review) as { data: Record<string, unknown> };
  expect(data).toMatchObject({
    mutated: false,
    summary: 'Review only: Counts each line once.',
    verdict: { reason: 'review_only' },
    changedResources: [],
    improvement: null,
  });
  expect(data.scoreboardAfter).toEqual(data.scoreboardBefore);
  expect(await proposals()).toEqual([]);
});

test('the model changes what it names, and all else stays', async () => {
  const { host, agentId, evolve } = await openWithCounter();
  const write = (path: string, content: string) =>
    host.data('resources.write', { agentId, expectedRevision: 1, path, expectedHash: null, content });
  await write('skills/_drafts/idea.md', 'Not yet.');
  await write('skills/old/SKILL.md', skill('old'));
  await write('skills/My Skill/SKILL.md', skill('mine'));
  await write('skills/improved-workflow/SKILL.md', skill('improved-workflow', '# Improved Workflow Guidance'));
  const review = evolve({ autoApply: true });
  const deleteSkills = ['old', 'unknown'];
  const writeSkills = { ' Line Counting! ': 'Count $& slowly.', 'My Skill': skill('own'), empty: ' ', _drafts: 'x' };
  (await asked(host)).answer({ updatedAgentsMd: 'x'.repeat(20), deleteSkills, writeSkills });
  expect(await review).toMatchObject({
    data: {
      reports: [{ count: 4 }],
      changedResources: [
        'skills/My Skill/SKILL.md',
        'skills/improved-workflow/SKILL.md',
        'skills/line-counting-/SKILL.md',
        'skills/old/SKILL.md',
      ],
      applied: { status: 'applied', active: true, currentRevision: 2 },
    },
  });
  const read = (path: string) => host.data('resources.read', { agentId, path });
  expect((await read('skills/line-counting-/SKILL.md')).content).toBe(
    '---\nname: line-counting-\ndescription: Workflow guidance for line-counting-\n---\n\nCount $& slowly.\n',
  );
  expect((await read('skills/_drafts/idea.md')).content).toBe('Not yet.');
});

test('while a model works on an agent, others wait, and what changed meanwhile is not overwritten', async () => {
  const { host, agentId, evolve, proposals } = await openWithCounter();
  const review = evolve();
  const { answer } = await asked(host);
  const target = { id: agentId, name: 'Counter', kind: 'agent' };
  expect(await evolve()).toMatchObject(failed('EXECUTION_BUSY'));
  expect(await host.ask('execution.start', { target, prompt: 'Count.' })).toMatchObject(failed('EXECUTION_BUSY'));
  const workspaceDirectory = join(host.directory, 'other');
  expect(await host.ask('settings.update', { workspaceDirectory })).toMatchObject(failed('EXECUTION_BUSY'));
  const { sha256: expectedHash } = await host.data('resources.read', { agentId, path: 'AGENTS.md' });
  const change = { agentId, expectedRevision: 1, path: 'AGENTS.md', expectedHash, content: 'Count the words.' };
  await host.data('resources.write', change);
  answer(better);
  expect(await review).toMatchObject(failed('AGENT_CONFLICT', 'Agent resources changed while the model was working.'));
  expect(await proposals()).toEqual([]);
});

test('a change of the settings meanwhile is told as such', async () => {
  const { host, agentId, evolve, proposals } = await openWithCounter();
  const review = evolve();
  const { answer } = await asked(host);
  await host.data('agents.update', { agentId, expectedRevision: 1, patch: { purpose: 'Counts words.' } });
  answer(better);
  expect(await review).toMatchObject(failed('AGENT_CONFLICT', 'Agent configuration changed.'));
  expect(await proposals()).toEqual([]);
});

test('what a model has worked out is applied although the agent has become a favourite meanwhile', async () => {
  const { host, agentId, evolve } = await openWithCounter();
  const review = evolve({ autoApply: true });
  const { answer } = await asked(host);
  await host.data('agents.organize', { agents: [{ agentId, expectedRevision: 1 }], patch: { favorite: true } });
  answer(better);
  expect(await review).toMatchObject({ data: { applied: { status: 'applied', currentRevision: 3 } } });
});

test('no model in the open reviews an agent that was written with account data at hand', async () => {
  const { host, agentId, evolve } = await openWithCounter({
    prepare: (directory) => writeModelsFile(piPaths(directory).agentDir, 'http://127.0.0.1:9/', [{ id: 'lab' }]),
  });
  const connectionSources = [{ connectionId: crypto.randomUUID(), capabilities: ['mail.read'] }];
  const change = { agentId, expectedRevision: 1, patch: { purpose: 'PIN 4711' } };
  await host.data('agents.update', change, { agent: runningAgent({ agentId, connectionSources }) });
  expect(await evolve()).toMatchObject(failed('AGENT_PROTECTED', 'Choose another High model'));
  expect(host.workers.flatMap(({ started }) => started)).toEqual([]);
});

test('evidence that no reply could hold is left out of it, and the proposal stands', async () => {
  const { host, evolve, proposals } = await openWithCounter();
  const per_claim = Array.from({ length: 150 }, (_, index) => ({ claim: `Count line ${index} ${'x'.repeat(80)}` }));
  const review = evolve({ observations: [observation({ feedback: { score: 0.5, raw: { per_claim } } })] });
  (await asked(host)).answer({ ...better, reviewSummary: '數'.repeat(9_000) });
  const reply = await review;
  expect(reply).toMatchObject({
    data: { signals: { ClaimReader: { left_out: expect.any(String) } }, improvement: { status: 'prepared' } },
  });
  expect(await proposals()).toHaveLength(1);
});
