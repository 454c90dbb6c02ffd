import { expect, test } from 'vitest';
import type { ConnectionSetupSchema } from '../../../contracts/connections/setups.js';
import { sha256 } from '../../../kernel/json.js';
import { ConnectionSetups, type SetupServices } from './connection-setups.js';

const time = '2027-01-01T10:00:00.000Z';
const capabilities = ['mail.read'];
const bindings = [{ connectionId: 'mail', capabilities }];
const agent = { id: 'writer', name: 'Writer', directory: '/lab/agents/writer', ownership: 'user', createdAt: time };

/** What an earlier version has kept of the account at its third revision. */
const EARLIER = '5466f0fee3eeb3e8ee8992fe607794ec1f575e78cb2c5db0483f2ce401c150e8';

test('a result accepted by an earlier version outlives another name of the account, and a move', async () => {
  const setup = {
    ...{ id: 'guide', connectionId: 'mail', agentId: 'writer', agentIdentity: sha256(agent.directory), capabilities },
    ...{ revision: 4, state: 'complete', resultExecutionId: 'run', resultFingerprint: EARLIER, resumedAt: time },
  } as unknown as ConnectionSetupSchema;
  const store = {
    state: { setups: [setup] },
    change: async (edit: (state: object) => object) => void Object.assign(store.state, edit(store.state)),
  };
  const account = { id: 'mail', revision: 3, enabled: true, pluginEnabled: true, auth: 'authorized' };
  const offered = [{ capabilityId: 'mail.read', missingScopes: [], status: 'stale', evidence: null }];
  const services = {
    connectionStore: store,
    connections: {
      inspect: () => ({
        ...account,
        authorizationGeneration: 1,
        applicationGrant: { id: 'grant' },
        capabilities: offered,
      }),
      applicationBindings: () => bindings,
    },
    agents: { get: async () => agent },
    approvals: { status: async () => ({ state: 'none', destination: 'model' }) },
    runtime: { isBusy: () => false },
  } as unknown as SetupServices;
  const statusNow = async () => (await new ConnectionSetups(services).inspect('guide')).status;

  account.revision = 9;
  expect(await statusNow()).toBe('complete');
  agent.directory = '/moved/agents/writer';
  account.revision = 1_000;
  expect(await statusNow()).toBe('complete');
  expect(store.state.setups).toMatchObject([{ revision: 4 }]);
  agent.name = 'Somebody else';
  expect(await statusNow()).toBe('review-required');
});
