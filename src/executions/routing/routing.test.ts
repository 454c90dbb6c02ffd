import { expect, test } from 'vitest';
import { runningAgent } from '../../contracts/call.fixture.js';
import { openTestHost, profile } from '../../host/host.fixture.js';
import type { ScriptedWorker } from '../scripted-worker.fixture.js';
import { type HandoffServices, Handoffs } from './handoffs.js';

const assistant = { id: 'dar-idovad', name: 'Ask', kind: 'ask' };
const image = { name: 'dot.gif', mimeType: 'image/gif', data: Buffer.from('GIF89a......').toString('base64') };

/** What the agent gets for a call of its operation tool. */
async function ask(worker: ScriptedWorker, operation: string, input: object = {}) {
  const callId = crypto.randomUUID();
  worker.say({ type: 'operation_request', callId, request: { operation, input } });
  const answer = () => worker.heard.find((message) => 'callId' in message && message.callId === callId);
  await expect.poll(answer).toBeDefined();
  return (answer() as unknown as { result: unknown }).result;
}

test('the assistant hands a request over, and the user goes on with it once', async () => {
  const host = await openTestHost();
  const { id: executionId } = await host.data('execution.start', {
    target: assistant,
    prompt: 'Sum up.',
    images: [image],
  });
  const worker = await host.started();
  const writer = await host.createAgent({ name: 'Writer', purpose: 'p'.repeat(251) });
  expect(await ask(worker, 'agents.specialists', { offset: 5 })).toMatchObject({
    data: {
      specialists: [
        { id: writer, purpose: 'p'.repeat(250), summaryOnly: true, capability: { status: 'configured', revision: 0 } },
      ],
      complete: true,
    },
  });
  expect(await ask(worker, 'agents.route')).toEqual({
    ok: true,
    data: { status: 'fallback', source: 'language-model', reason: 'unavailable' },
  });
  expect(await ask(worker, 'agents.handoff', { targetId: assistant.id })).toMatchObject({
    error: { code: 'AGENT_NOT_FOUND', invalidParameters: ['targetId'] },
  });
  expect(await ask(worker, 'agents.handoff', { targetId: writer, context: 'Briefly.' })).toMatchObject({
    data: { status: 'requested', source: 'language-model', handoff: { target: { id: writer, kind: 'agent' } } },
  });
  expect(await ask(worker, 'agents.list')).toMatchObject({ error: { code: 'AGENT_CONFLICT' } });

  const goOn = () => host.ask('agents.handoff.continue', { executionId });
  expect(await goOn()).toMatchObject({ error: { message: expect.stringContaining('Wait for a successful Ask') } });
  worker.say({ type: 'completed' });
  await expect.poll(async () => (await host.data('execution.status')).status).toBe('succeeded');
  await host.useProfile({ ...profile, provider: 'anthropic' });
  expect(await goOn()).toMatchObject({ error: { code: 'PROVIDER_CREDENTIAL_MISSING' } });
  await host.useProfile(profile);
  const [first, second] = await Promise.all([goOn(), goOn()]);
  expect(first).toMatchObject({ ok: true, data: { status: 'running', target: { id: writer } } });
  expect(second).toEqual(first);
  expect(await goOn()).toEqual(first);
  const { id } = await host.data('agents.handoff.continue', { executionId });
  expect(await host.data('execution.status', { executionId })).toMatchObject({ handoff: { executionId: id } });
  const receiver = await host.started(2);
  expect(receiver.started).toMatchObject([
    {
      prompt: expect.stringMatching(/^Original user request:\nSum up\..*Briefly\.$/s),
      images: [image],
      agentContext: { id: writer, memoryWritesAllowed: false },
    },
  ]);
});

test('only the running assistant routes, and only the user goes on', async () => {
  const { ask: request } = await openTestHost();
  for (const [operation, input] of [
    ['agents.route', {}],
    ['agents.handoff', { targetId: 'create-agent' }],
    ['agents.handoff.continue', { executionId: crypto.randomUUID() }],
  ] as const) {
    expect(await request(operation, input)).toMatchObject({ error: { code: 'AGENT_CONFLICT' } });
  }
});

test('the chooser hands nothing to an agent that the user does not want at work', async () => {
  const decision = { source: 'kivo', targetId: 'coder' } as const;
  const handoffs = new Handoffs({
    decisions: { of: async () => decision },
  } as Partial<HandoffServices> as HandoffServices);
  const mayGiveWork = async (agentId: string) => agentId !== 'coder';
  expect(await handoffs.decide(runningAgent(), '')).toEqual(decision);
  expect(await handoffs.decide(runningAgent({ mayGiveWork }), '')).toMatchObject({ source: 'language-model' });
});
