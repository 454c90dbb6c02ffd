import { expect, test, vi } from 'vitest';
import { openTracker } from './tracker.js';
import { openWorkingHost } from './working-host.js';

const connectorId = 'tracker';
const capabilities = ['connector.read', 'connector.write'];

/** An agent that may use an account of the user's own tracker, from its definition on. */
async function openTrackerAgent() {
  const host = await openWorkingHost();
  const { data } = host;
  const tracker = await openTracker(host.home);
  const { revision, hash } = await data('connectors.save', { definition: tracker.definition, expectedRevision: 0 });
  expect(await data('connectors.validate', { id: connectorId })).toMatchObject({ valid: true });
  await data('connectors.activate', { id: connectorId, expectedRevision: revision, hash, confirm: true });
  const connected = await data('connections.connect', { connectorId, agentId: 'dar-idovad', capabilities });
  expect(connected).toMatchObject({ phase: 'needs-approval', connection: { auth: 'authorized' } });
  const { id } = connected.connection;
  await host.approve(id, capabilities);
  const connections = [{ connectionId: id, capabilities }];
  const resourceSelection = { tools: ['ruruvevev'], plugins: [], skills: [], connections };
  const agentId = await host.createAgent({ name: 'Writer', resourceSelection });
  return { ...host, tracker, agentId, id };
}

test('an agent reads through a command of the user, until the access is taken back in the middle of a read', async () => {
  const { data, ask, tracker, provider, agentId, id, revisionOf, begin, ended } = await openTrackerAgent();
  const setupId = crypto.randomUUID();
  const guide = { id: setupId, connectionId: id, agentId, task: 'List my items', capabilities: ['connector.read'] };
  await data('connections.setup.start', guide);
  const reading = (operation: string) => [{ call: 'connector_read', arguments: { id, operation } }];
  provider.script(reading('items'), [{ text: 'One item.' }]);
  const trial = await begin(agentId);
  await ended(trial);
  const answer = provider.requests.at(-1)?.messages.findLast(({ role }) => role === 'tool')?.text ?? '';
  expect(JSON.parse(answer)).toMatchObject({ data: { content: '{"items":[{"id":0,"title":"First"}]}' } });
  const decision = { id: setupId, expectedRevision: 1, action: 'confirm-result', executionId: trial };
  expect(await data('connections.setup.update', decision)).toMatchObject({ currentStage: 7 });

  await data('agents.newSession', { agentId });
  provider.script(reading('slow'), reading('items'), [{ text: 'No access.' }]);
  const run = await begin(agentId);
  await vi.waitFor(async () => expect((await tracker.calls()).at(-1)?.command).toBe('slow'), 20_000);
  await data('connections.access.revoke', { id, expectedRevision: await revisionOf(id) });
  await ended(run);
  const refused = provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  expect(refused.map(({ text }) => JSON.parse(text).ok)).toEqual([false, false]);
  const calls = await tracker.calls();
  expect(calls.at(-1)?.command).toBe('slow');
  expect(() => process.kill(calls.at(-1)?.pid ?? 0, 0)).toThrow('ESRCH');
  expect(Object.keys(calls[0]?.env ?? {})).not.toContain('OPENAI_API_KEY');

  for (const target of [
    { id, kind: 'connection' },
    { id: connectorId, kind: 'connector' },
  ]) {
    const { impact } = await data('connections.removal.preview', target);
    expect(await ask('connections.removal.commit', { ...target, impact, confirm: true })).toMatchObject({ ok: true });
  }
  expect(await data('connections.list')).toMatchObject({ connections: [] });
});

test('an agent prepares a change, and only the user makes it', async () => {
  const { data, tracker, provider, agentId, id, begin, ended } = await openTrackerAgent();
  const changeId = crypto.randomUUID();
  const change = {
    id: changeId,
    connectionId: id,
    operation: 'add',
    purpose: 'As asked',
    parameters: { title: 'Second' },
  };
  const execution = {
    operation: 'connections.changes.execute',
    input: { id: changeId, expectedRevision: 1, confirm: true },
  };
  provider.script(
    [{ call: 'connector_prepare_change', arguments: change }],
    [{ call: 'ruruvevev', arguments: execution }],
    [{ text: 'Please review it.' }],
  );
  await ended(await begin(agentId));
  expect(await tracker.titles()).toEqual(['First']);
  expect(await data('connections.changes.list', { connectionId: id })).toMatchObject({
    changes: [{ id: changeId, state: 'prepared', purpose: 'As asked', parameters: { title: 'Second' } }],
  });
  const items = async () => {
    const request = { id, action: 'connector.read', operation: 'items' };
    return JSON.parse((await data('connections.read', request)).content).items.length;
  };
  expect(await items()).toBe(1);
  expect(await data('connections.changes.execute', execution.input)).toMatchObject({
    ...{ state: 'succeeded', revision: 3, receipt: { url: 'cli:tracker/item' } },
  });
  expect(await tracker.titles()).toEqual(['First', 'Second']);
  expect(await items()).toBe(2);
});
