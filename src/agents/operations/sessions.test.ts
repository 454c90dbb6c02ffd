import { expect, test, vi } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';

const agentId = 'dar-idovad';

test('a conversation is begun, spoken in and left for a new one', async () => {
  const host = await openTestHost();
  const { ask, data } = host;
  const target = { id: agentId, name: 'Ask', kind: 'ask' };
  expect(await data('agents.session', { agentId })).toEqual({ agentId, sessionId: null });
  const { sessionId } = await data('agents.newSession', { agentId });
  const expected = { expectedSessionId: sessionId, expectedSessionRevision: 'empty' };
  await data('execution.start', { target, prompt: 'Hello', ...expected });
  const worker = await host.started();
  expect(worker.started[0]?.agentContext).toMatchObject({ sessionId, selectedSessionId: sessionId });
  for (const operation of ['agents.newSession', 'sessions.cleanup'] as const) {
    const message = expect.stringContaining('Wait for the current task to finish.');
    expect(await ask(operation, { agentId })).toMatchObject({ error: { code: 'AGENT_CONFLICT', message } });
  }
  expect(await data('sessions.read', { agentId })).toMatchObject({ sessionId, messages: [{ text: 'Hello' }] });
  expect(await data('sessions.list', { agentId })).toMatchObject({ items: [{ title: 'Hello', status: 'running' }] });
  worker.say({ type: 'completed' });
  await vi.waitFor(async () => expect(await data('execution.status')).toMatchObject({ status: 'succeeded' }));

  const [next, second] = await Promise.all([1, 2].map(() => ask('agents.newSession', { agentId })));
  expect([next, second]).toMatchObject([{ ok: true }, { error: { code: 'EXECUTION_BUSY' } }]);
  const recovery = { reason: 'history-restore-failed', detail: '' };
  expect(await ask('agents.newSession', { agentId, recovery })).toMatchObject({ error: { code: 'AGENT_CONFLICT' } });
  expect(await data('agents.session', { agentId })).toEqual(next && 'data' in next && next.data);
  expect(await data('sessions.cleanup', { agentId })).toEqual({ moved: 0, purged: 0 });
});
