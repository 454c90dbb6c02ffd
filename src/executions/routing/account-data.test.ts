import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { agentContext } from '../scripted-worker.fixture.js';
import { type AccountDataServices, mayShowAccountData } from './account-data.js';

const connectionSources = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];

test.each<[string, { run?: object; agents?: object[]; graph?: object[] }, boolean]>([
  ['nothing at all', {}, false],
  ['what the run has seen', { run: { connectionSources } }, true],
  ['a candidate', { agents: [{ id: 'writer', ownership: 'user', connectionSources }] }, true],
  ['one that is put away', { agents: [{ id: 'writer', archived: true, ownership: 'user', connectionSources }] }, false],
  ['the assistant', { agents: [{ id: 'dar-idovad', ownership: 'system', connectionSources }] }, true],
  ['a system agent', { agents: [{ id: 'curator', ownership: 'system', connectionSources }] }, true],
  ['the knowledge graph', { graph: connectionSources }, true],
])('account data can come from %s', async (_, { run = {}, agents = [], graph }, expected) => {
  const services = {
    marks: { has: () => false },
    agents: { list: async () => agents as AgentRecordSchema[] },
    runtime: { connectionContext: () => agentContext(run) },
    ontology: { exists: async () => graph !== undefined, connectionSources: async () => graph },
  } as unknown as AccountDataServices;
  expect(await mayShowAccountData(services, 'execution')).toBe(expected);
});
