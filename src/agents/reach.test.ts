import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import { findAdvantage, type ReachServices } from './reach.js';

const agents = Object.fromEntries(
  ['none', 'read', 'read-write'].map((ontologyAccess) => [
    ontologyAccess,
    {
      directory: '/agents/a',
      ownership: 'user',
      bash: false,
      inputs: [],
      ontologyAccess,
    } as unknown as AgentRecordSchema,
  ]),
);
const services: ReachServices = {
  agents: { get: async (id) => agents[id] ?? Promise.reject(new Error('It is gone.')) },
  connections: { list: () => [], applicationBindings: () => [] },
};

test.each([
  ['read', 'none', 'more access to the workspace ontology'],
  ['read-write', 'read', 'more access to the workspace ontology'],
  ['read', 'read-write', undefined],
  ['read', 'gone', undefined], // what it has planned goes on
  ['read-write', 'gone', 'more access to the workspace ontology'],
])('what "%s" can do and "%s" cannot: %s', async (other, own, advantage) => {
  expect(await findAdvantage(services, other, own)).toBe(advantage);
});
