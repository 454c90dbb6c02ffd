import { expect, test } from 'vitest';
import { openTestHost } from '../../host/host.fixture.js';
import { fakeGoogle } from '../google.fixture.js';

const capabilities = ['gmail.read'];
const request = { connectorId: 'google-workspace', agentId: 'create-agent', capabilities };

/** An account that one agent uses at set times. */
async function openUsedAccount() {
  const google = fakeGoogle();
  const host = await openTestHost({ outside: google.outside });
  const { data, createAgent, directory } = host;
  await data('settings.update', { workspaceDirectory: directory });
  const { id } = (await data('connections.connect', request)).connection;
  await google.signIn(id, capabilities);
  const connections = [{ connectionId: id, capabilities }];
  const agentId = await createAgent({
    name: 'Writer',
    enabledConnectors: ['google-workspace'],
    resourceSelection: { tools: [], plugins: [], skills: [], connections },
  });
  await data('schedules.create', {
    ...{ id: crypto.randomUUID(), agentId, name: 'Weekly', prompt: 'Report.' },
    ...{ firstRunAt: new Date(Date.now() + 86_400_000).toISOString(), intervalMinutes: 10_080 },
    ...{ collectionMode: 'instructions' },
  });
  return { ...host, google, id, agentId, target: { id, kind: 'connection' } };
}

test('an account goes with all that the user has seen, and with nothing else', async () => {
  const { data, ask, id, agentId, target, google } = await openUsedAccount();
  const before = await data('connections.removal.preview', target);
  expect(before).toMatchObject({
    label: 'Google Workspace',
    agents: [{ id: agentId, name: 'Writer', revision: 1, removeConnector: true }],
    schedules: [{ name: 'Weekly' }],
    blocker: null,
  });
  expect(await data('connections.removal.preview', target)).toEqual(before);

  await data('agents.update', { agentId, expectedRevision: 1, patch: { purpose: 'Write.' } });
  const stale = { ...target, impact: before.impact, confirm: true };
  expect(await ask('connections.removal.commit', stale)).toMatchObject({
    error: { code: 'CONNECTION_CONFLICT', message: expect.stringContaining('Removal impact changed.') },
  });
  expect(await data('connections.inspect', { id })).toMatchObject({ connection: { auth: 'authorized' } });

  const { impact } = await data('connections.removal.preview', target);
  const [removed, meanwhile, watched] = await Promise.all([
    ask('connections.removal.commit', { ...target, impact, confirm: true }),
    ask('agents.list'),
    ask('execution.status', { executionId: crypto.randomUUID() }),
  ]);
  expect(removed).toEqual({ ok: true, data: { id, removed: true } });
  expect(meanwhile).toMatchObject({ error: { code: 'EXECUTION_BUSY' } });
  expect(watched).toMatchObject({ error: { code: 'EXECUTION_NOT_FOUND' } });

  expect(await data('agents.state', { agentId })).toMatchObject({ connectionWarnings: [] });
  const { schedules } = await data('schedules.list');
  expect(schedules).toMatchObject([{ state: 'paused' }]);
  expect(await data('connections.list')).toMatchObject({ connections: [] });
  const next = (await data('connections.connect', request)).connection.id;
  expect(next).not.toBe(id);
  expect(google.events).toContain(`start ${next}`);
});

test('nothing is removed while an agent works', async () => {
  const { data, ask, agentId, target, started } = await openUsedAccount();
  const { impact } = await data('connections.removal.preview', target);
  await data('execution.start', { target: { id: agentId, name: 'Writer', kind: 'agent' }, prompt: 'Begin.' });
  await started();
  expect(await ask('connections.removal.commit', { ...target, impact, confirm: true })).toMatchObject({
    error: { code: 'EXECUTION_BUSY', message: expect.stringContaining('Finish or stop active Agent work') },
  });
  expect(await data('connections.list')).toMatchObject({ connections: [{ auth: 'authorized' }] });
});
