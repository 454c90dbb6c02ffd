import { expect, test, vi } from 'vitest';
import type { WorkspaceOntology } from '../../ontology/service.js';
import type { AgentDemand } from './demand.js';
import { findOntologyContext } from './ontology-context.js';

const recorded = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];

function find(ontology: Partial<WorkspaceOntology>, agent: object = {}, task = 'Who is Ada?', hears = true) {
  const services = {
    ontology: {
      exists: async () => true,
      connectionSources: async () => recorded,
      route: async () => ({ source: 'alias-match', injectedContext: 'Ada is an engineer.' }),
      ...ontology,
    },
  };
  const demand = { services, agent: { id: 'writer', ontologyAccess: 'read', ...agent } } as unknown as AgentDemand;
  return findOntologyContext(demand, task, { sources: [], mayHear: async () => hears });
}

test('what the graph says of the task goes along, with the accounts that it comes from', async () => {
  expect(await find({})).toEqual({
    sources: recorded,
    context: { ontologyContextBlock: 'Ada is an engineer.', ontologyCatalogRequest: undefined },
  });
  const route = vi.fn(async () => ({ source: 'skill-or-tool', injectedContext: null, catalogRequest: 'all' }) as const);
  expect(await find({ route })).toEqual({
    sources: [],
    context: {
      ontologyContextBlock: expect.stringMatching(/^Workspace ontology records are available\./),
      ontologyCatalogRequest: 'all',
    },
  });
  expect(route).toHaveBeenCalledWith('Who is Ada?', 'writer', true);
  await find({ route, connectionSources: async () => [] });
  await find({ route, connectionSources: async () => [] }, { connectionSources: recorded });
  expect(route.mock.calls.slice(1)).toEqual([
    ['Who is Ada?', 'writer', false],
    ['Who is Ada?', 'writer', true],
  ]);
});

test.each<[string, Partial<WorkspaceOntology>, object?, string?, boolean?]>([
  ['there is no graph', { exists: async () => false }],
  ['the agent may not use it', {}, { ontologyAccess: 'none' }],
  ['the agent works on code', {}, { coding: {} }],
  ['there is no task', {}, {}, ' '],
  ['it knows of accounts, and the model may not', {}, {}, 'Who is Ada?', false],
  ['it cannot be read', { connectionSources: () => Promise.reject(new Error('locked')) }],
])('a run begins without it when %s', async (_, ...request) => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(await find(...request)).toEqual({ sources: [], context: {} });
});
