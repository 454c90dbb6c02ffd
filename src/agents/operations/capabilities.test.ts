import { expect, test } from 'vitest';
import { runningAgent } from '../../contracts/call.fixture.js';
import { openTestHost } from '../../host/host.fixture.js';

test('an agent cites its own run, the user any run of that agent', async () => {
  const host = await openTestHost();
  const agentId = await host.createAgent({ name: 'Writer' });
  const { id: executionId } = await host.data('execution.start', {
    target: { id: agentId, name: 'Writer', kind: 'agent' },
    prompt: 'Read.',
  });
  const worker = await host.started();
  for (const callId of ['1', '2', '3', '4', '5', '6', '7']) {
    const times = { startedAt: new Date().toISOString(), endedAt: new Date().toISOString() };
    worker.say({ type: 'tool', tool: { callId, name: 'read', status: 'succeeded', ...times } });
  }
  const agent = runningAgent({ agentId, executionId });
  await expect
    .poll(async () => (await host.data('agents.capabilities.read', { agentId }, { agent })).updateContext)
    .toEqual({
      executionId,
      evidence: ['2', '3', '4', '5', '6', '7'].map((callId) => ({ callId, operation: 'read' })),
    });
  expect(await host.data('agents.capabilities.read', { agentId })).not.toHaveProperty('updateContext');

  const statement = { agentId, expectedRevision: 0, summary: 'Reads.', executionId, evidenceCallIds: ['7'] };
  const refused = { error: { code: 'AGENT_PROTECTED' } };
  const update = (input: object, asking = {}) => host.ask('agents.capabilities.update', input, asking);
  expect(await update({ ...statement, agentId: 'create-agent' }, { agent })).toMatchObject(refused);
  expect(await update({ ...statement, executionId: crypto.randomUUID() }, { agent })).toMatchObject(refused);
  expect(await update(statement, { agent })).toMatchObject({ data: { revision: 1 } });

  worker.say({ type: 'completed' });
  await expect.poll(async () => (await host.data('execution.status')).evidencePersistence).toBe('saved');
  expect(await update({ ...statement, agentId: 'create-agent' })).toMatchObject(refused);
  expect(await update({ ...statement, expectedRevision: 1 })).toMatchObject({ data: { revision: 2 } });
});
