import { expect, test } from 'vitest';
import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import { agentContext } from '../scripted-worker.fixture.js';
import { type AccountDataServices, mayShowAccountData } from './account-data.js';

const connectionSources = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];

test.each<[string, { run?: object; agents?: object[]; graph?: object[]; traced?: string }, boolean]>([
  ['nothing at all', {}, false],
  ['what the run has seen', { run: { connectionSources } }, true],
  ['a candidate', { agents: [{ id: 'writer', ownership: 'user', connectionSources }] }, true],
  ['what one says of itself', { agents: [{ id: 'writer', ownership: 'user' }], traced: 'ability writer' }, true],
  ['one that is put away', { agents: [{ id: 'writer', archived: true, ownership: 'user', connectionSources }] }, false],
  ['the assistant', { agents: [{ id: 'dar-idovad', ownership: 'system', connectionSources }] }, true],
  ['a system agent', { agents: [{ id: 'curator', ownership: 'system', connectionSources }] }, true],
  ['the knowledge graph', { graph: connectionSources }, true],
])('account data can come from %s', async (_, { run = {}, agents = [], graph, traced = '' }, expected) => {
  const services = {
    marks: { has: () => false },
    agents: { list: async () => agents as AgentRecordSchema[] },
    runtime: { connectionContext: () => agentContext(run) },
    ontology: { exists: async () => graph !== undefined, connectionSources: async () => graph },
    traces: { among: async (texts: Set<string>) => new Map(texts.has(traced) ? [[traced, connectionSources]] : []) },
  } as unknown as AccountDataServices;
  expect(await mayShowAccountData(services, 'execution')).toBe(expected);
});
