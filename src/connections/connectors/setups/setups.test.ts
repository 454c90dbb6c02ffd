import { cp, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestHost } from '../../../host/host.fixture.js';
import { openEchoAccount } from '../echo-connector.fixture.js';

const capabilities = ['connector.read'];
const task = 'Say it';

/** An agent with an account, and the guide that is to prove that it can use it. */
async function openGuide() {
  const host = await openTestHost();
  const { data, ask, createAgent, directory, started, worker } = host;
  await data('settings.update', { workspaceDirectory: directory });
  const connectionId = await openEchoAccount(host);
  const resourceSelection = { tools: [], plugins: [], skills: [], connections: [{ connectionId, capabilities }] };
  const agentId = await createAgent({ name: 'Writer', resourceSelection });
  const id = crypto.randomUUID();
  const request = { id, connectionId, agentId, task, capabilities };
  let runs = 0;
  return {
    ...host,
    ...{ id, connectionId, agentId, request },
    view: await data('connections.setup.start', request),
    decide: async (action: string, more: object = {}) => {
      const { setup } = await data('connections.setup.inspect', { id });
      return ask('connections.setup.update', { id, expectedRevision: setup.revision, action, ...more });
    },
    /** A run in which the agent reads with one of its tools; gives its id. */
    run: async (operation = 'say'): Promise<string> => {
      const target = { id: agentId, name: 'Writer', kind: 'agent' };
      const { sessionId: expectedSessionId } = await data('agents.newSession', { agentId });
      const run = await data('execution.start', { target, prompt: 'Go.', expectedSessionId });
      await started(++runs);
      const call = { callId: 'call', name: 'connector_read', startedAt: run.startedAt, endedAt: null };
      worker().say({ type: 'tool', tool: { ...call, operation: 'connections.read', status: 'running' } });
      const input = { id: connectionId, action: 'connector.read', operation, parameters: { text: 'Hello' } };
      worker().say({ type: 'operation_request', callId: 'call', request: { operation: 'connections.read', input } });
      await vi.waitFor(() => expect(worker().heard.at(-1)).toMatchObject({ type: 'operation_result' }));
      worker().say({ type: 'tool', tool: { ...call, status: 'succeeded', endedAt: run.startedAt } });
      worker().say({ type: 'completed' });
      const ended = async () => (await data('execution.status', { executionId: run.id })).status;
      await vi.waitFor(async () => expect(await ended()).toBe('succeeded'));
      return run.id;
    },
  };
}

const statesOf = ({ stages }: { stages: { state: string }[] }) => stages.map(({ state }) => state[0]).join('');

test('a guide ends with a result that the user has seen, and holds as long as nothing changes', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const { data, id, agentId, connectionId, view, decide, run, request } = await openGuide();
  expect([view.currentStage, statesOf(view)]).toEqual([4, 'cccwwww']);
  expect(await decide('skip-result')).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  const failed = await run('shout');
  const executionId = await run();
  expect(await data('connections.setup.inspect', { id })).toMatchObject({ currentStage: 6, status: 'waiting-user' });
  expect(await decide('confirm-result', { executionId: failed })).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  const tomorrow = () => vi.setSystemTime(Date.now() + 86_400_000);
  tomorrow();
  expect(await decide('skip-result')).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  await decide('confirm-result', { executionId });
  expect(await decide('finish')).toMatchObject({ data: { status: 'complete', currentStage: 7 } });
  tomorrow();

  const creationId = crypto.randomUUID();
  const needs = { intent: task, service: 'Echo', requirements: [{ id: 'say', description: 'Say it', access: 'read' }] };
  await data('connections.creation.start', { id: creationId, ...needs });
  const links = {
    connectorId: 'echo',
    connectionId,
    mappings: [{ requirementId: 'say', capabilityId: 'connector.read' }],
  };
  const linked = { id: creationId, expectedRevision: 1, ...links, setupId: id };
  expect(await data('connections.creation.update', linked)).toMatchObject({ phase: 'complete', gaps: [] });

  const next = crypto.randomUUID();
  await data('connections.create', { id: next, connectorId: 'echo', label: 'The next one' });
  const connections = [connectionId, next].map((each) => ({ connectionId: each, capabilities }));
  const patch = { resourceSelection: { tools: [], plugins: [], skills: [], connections } };
  await data('agents.update', { agentId, expectedRevision: 1, patch });
  expect(await data('connections.creation.inspect', { id: creationId })).toMatchObject({ phase: 'complete' });

  const configure = async (change: object) => {
    const { revision: expectedRevision } = (await data('connections.inspect', { id: connectionId })).connection;
    await data('connections.configure', { id: connectionId, expectedRevision, ...change });
  };
  for (const change of [{ label: 'New' }, { enabled: false }, { enabled: true }]) await configure(change);
  expect(await data('connections.setup.inspect', { id })).toMatchObject({ status: 'complete' });

  const { revision } = (await data('connections.inspect', { id: connectionId })).connection;
  await data('connections.access.revoke', { id: connectionId, expectedRevision: revision });
  const again = { id: connectionId, expectedRevision: revision + 1, capabilities, confirm: true };
  await data('connections.access.approve', again);
  const after = await data('connections.setup.start', request);
  expect([after.status, after.setup.state, statesOf(after)]).toEqual(['review-required', 'complete', 'cccwwww']);
  expect(await data('connections.creation.inspect', { id: creationId })).toMatchObject({ phase: 'verify' });

  expect(await decide('resume')).toMatchObject({ data: { currentStage: 4, status: 'waiting-user' } });
  expect(await decide('confirm-result', { executionId })).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
});

test('a guide whose account or agent is gone can only be put aside', async () => {
  const { data, ask, id, agentId, connectionId, decide, request, createAgent } = await openGuide();
  expect(await ask('connections.setup.start', { ...request, task: 'Other' })).toMatchObject({
    error: { code: 'CONNECTION_CONFLICT' },
  });
  const { revision: expectedRevision } = await data('agents.state', { agentId });
  await data('agents.delete', { agentId, expectedRevision, confirm: true });
  expect(await data('connections.setup.inspect', { id })).toMatchObject({
    ...{ status: 'review-required', blocker: 'agent-unavailable', currentStage: 5 },
  });
  expect(await decide('resume')).toMatchObject({ error: { code: 'INVALID_REQUEST' } });
  expect(await decide('pause')).toMatchObject({ data: { status: 'paused' } });

  const second = { ...request, id: crypto.randomUUID(), agentId: await createAgent({ name: 'Second' }) };
  await data('connections.setup.start', second);
  const target = { id: connectionId, kind: 'connection' };
  const { impact } = await data('connections.removal.preview', target);
  await data('connections.removal.commit', { ...target, impact, confirm: true });
  expect(await data('connections.setup.inspect', { id: second.id })).toMatchObject({
    ...{ status: 'cancelled', blocker: 'account-unavailable', currentStage: 3 },
  });
});

test('a finished guide stays finished when the folder with everything is restored elsewhere', async () => {
  const { directory, data, id, decide, run, close } = await openGuide();
  await decide('confirm-result', { executionId: await run() });
  await decide('finish');
  expect(await data('connections.setup.inspect', { id })).toMatchObject({ status: 'complete' });
  await close();
  const folder = await mkdtemp(join(tmpdir(), 'restored-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await cp(directory, folder, { recursive: true, filter: (path) => !path.endsWith('.sock') });
  const restored = await openTestHost({ folder });
  expect(await restored.data('connections.setup.inspect', { id })).toMatchObject({ status: 'complete' });
});
