import { expect, test, vi } from 'vitest';
import { fakeGoogle, googleConnector } from '../../src/connections/google.fixture.js';
import { noVopra } from '../../src/connections/service.js';
import { runningAgent } from '../../src/contracts/call.fixture.js';
import { openWorkingHost } from './working-host.js';

const capabilities = ['gmail.read'];
const vopra = { ...googleConnector, id: 'vopra', pluginId: 'vopra' };

/** An agent with a mail account that is signed in. */
async function openAgent({ isSecure }: { isSecure: boolean }) {
  const google = fakeGoogle();
  const host = await openWorkingHost({
    isSecure,
    outside: { ...google.outside, vopra: { connector: vopra, open: () => ({ ...noVopra, available: () => true }) } },
  });
  const { connection } = await host.data('connections.connect', {
    ...{ connectorId: 'google-workspace', agentId: 'dar-idovad', capabilities },
  });
  const { id } = connection;
  await google.signIn(id, capabilities);
  const reading = [{ connectionId: id, capabilities }];
  const resourceSelection = { tools: ['ruruvevev'], plugins: [], skills: [], connections: reading };
  // Made by a run that had read the mail: whoever reads of this agent reads of the mail, which no model in the open does.
  const place = { workspace: host.home, root: host.home };
  const maker = runningAgent({ agentId: 'create-agent', ...place, connectionSources: reading });
  const created = await host.data(
    'agents.create',
    { name: 'Writer', resourceSelection },
    { idempotencyKey: 'writer', ...(isSecure && { agent: maker }) },
  );
  const agentId: string = created.id;
  return {
    ...host,
    ...{ id, agentId, reading },
    revisionOf: () => host.revisionOf(id),
    approve: () => host.approve(id, capabilities),
    begin: () => host.begin(agentId),
  };
}

test('a run with an approved account speaks to its model, and says when it has to do without', async () => {
  const secure = await openAgent({ isSecure: true });
  await secure.approve();
  secure.provider.say('Done.');
  expect(await secure.ended(await secure.begin())).toMatchObject({ status: 'succeeded' });

  const open = await openAgent({ isSecure: false });
  await open.approve();
  open.provider.say('Done.');
  expect(await open.ended(await open.begin())).toMatchObject({ status: 'succeeded' });
  const told = ({ provider }: typeof open) =>
    JSON.stringify(provider.requests[0]?.body).includes('only to a model behind HTTPS');
  expect([told(secure), told(open)]).toEqual([false, true]);
});

test('access that is taken back in the middle of a run ends with the next request', async () => {
  const { provider, data, id, agentId, revisionOf, approve, begin, ended } = await openAgent({ isSecure: true });
  await approve();
  const look = [{ call: 'ruruvevev', arguments: { operation: 'agents.state', input: { agentId } } }];
  provider.script(look);
  provider.otherwise(async ({ messages }) => {
    if (messages.filter(({ role }) => role === 'tool').length > 1) return [{ text: 'Done.' }];
    await data('connections.access.revoke', { id, expectedRevision: await revisionOf() });
    return look;
  });
  await ended(await begin());
  const answers = provider.requests.at(-1)?.messages.filter(({ role }) => role === 'tool') ?? [];
  expect(answers.map(({ text }) => JSON.parse(text).ok)).toEqual([true, false]);
  expect(answers[1]?.text).toContain('Use connections.connect to review app access for its source accounts');
});

test('taking back the approval of one agent stops its run in the middle of an answer', async () => {
  const { provider, data, agentId, reading, begin, ended } = await openAgent({ isSecure: true });
  const { revision: expectedRevision } = await data('agents.state', { agentId });
  await data('agents.update', { agentId, expectedRevision, patch: { connections: reading } });
  const { previewId } = await data('agents.connections.preview', { agentId });
  const approved = await data('agents.connections.approve', { agentId, previewId, confirmed: true });
  provider.script([{ text: 'Your mail says' }, { silence: true }]);
  const executionId = await begin();
  await vi.waitFor(() => expect(provider.requests).toHaveLength(1));
  await data('agents.connections.revoke', { agentId, expectedRevision: approved.revision });
  expect(await ended(executionId)).toMatchObject({ status: 'cancelled' });
  await provider.requests[0]?.closed;
  expect(provider.requests).toHaveLength(1);
});
