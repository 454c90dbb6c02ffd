import { randomUUID } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import type { ConnectionBindingsSchema } from '../../contracts/connections/connection-bindings.js';
import type { ModelDestinationSchema } from '../../contracts/connections/consent.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { ImprovementEvolveSchema } from '../../contracts/improvement/evolution.js';
import { Refusal } from '../../contracts/operation.js';
import { type EvidenceServices, gatherEvidence } from './evidence.js';
import { observation } from './observation.fixture.js';

const agentId = 'reader';
const mail: ConnectionBindingsSchema = [{ connectionId: randomUUID(), capabilities: ['gmail.read'] }];
const destination: ModelDestinationSchema = { provider: 'p', model: 'm', api: 'a', baseUrl: 'https://models.test' };

const recordOf = (id: string, connectionSources?: ConnectionBindingsSchema) =>
  ({
    outcome: { id, status: 'succeeded', outputPreview: '', failure: null },
    ...{ connectionSources, text: 'Rent is due.', truncated: false, tools: [], toolsTruncated: false },
  }) as unknown as ExecutionRecordSchema;

/** Runs of one agent, newest first, and whether the user lets the model see account data. */
function runs(records: readonly ExecutionRecordSchema[], { isHttps = true, isApproved = true } = {}) {
  const find = (id: string) => records.find(({ outcome }) => outcome.id === id);
  const services = {
    accounts: { disclosure: { captureApplication: async () => null, authorize: vi.fn(async () => isApproved) } },
    records: {
      list: async () => ({ executions: records.map(({ outcome }) => outcome) }),
      find: async (id: string) => {
        const record = find(id);
        if (!record) throw new Refusal('AGENT_NOT_FOUND');
        return record;
      },
      readSnapshot: async () => ({ prompt: 'What is due?', context: { id: agentId } }),
    },
  } as unknown as EvidenceServices;
  return (input: object = {}, isAgentAsking = false) =>
    gatherEvidence(services, ImprovementEvolveSchema.parse({ agentId, ...input }), {
      destination: async () => (isHttps ? destination : null),
      isAgentAsking,
    });
}

test('the runs that are named count, or else the newest, or what the caller has seen itself', async () => {
  const ids = [randomUUID(), randomUUID(), randomUUID()] as const;
  const gather = runs(ids.map((id) => recordOf(id)));
  const seen = async (input?: object) => (await gather(input)).observations.map(({ task }) => task.id);
  expect(await seen()).toEqual(ids);
  expect(await seen({ executionId: ids[2], executionIds: [ids[0], randomUUID(), ids[2]] })).toEqual([ids[2], ids[0]]);
  expect(await seen({ observations: [observation({ id: 'own' })], executionId: ids[2] })).toEqual(['own']);
});

test.each([
  ['approved', {}, false, true],
  ['approved, with an agent that asks', {}, true, false],
  ['not approved', { isApproved: false }, false, false],
  ['going to a model without HTTPS', { isHttps: false }, false, false],
])('account data that is %s', async (_, terms, isAgentAsking, isShown) => {
  const gather = runs([recordOf(randomUUID(), mail)], terms);
  const { observations, sources } = await gather({}, isAgentAsking);
  expect(/Rent|What is due/.test(JSON.stringify(observations))).toBe(isShown);
  expect(sources).toEqual(isShown ? mail : []);
  expect(observations[0]?.feedback).toMatchObject({ success: true, score: 1 });
});
