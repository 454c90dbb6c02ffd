import { beforeEach, expect, test } from 'vitest';
import { hasCatalog } from '../../formats/candidate-catalog.js';
import { TestGraph } from '../graph/graph.fixture.js';
import { matchesTermInRequest } from './alias-match.js';
import { planRoute, type RouteTerms } from './plan-route.js';
import { chooseEntity, type RoutePlan } from './route.js';

let graph: TestGraph;
beforeEach(() => {
  graph = new TestGraph();
});
const plan = (task: string, terms: Partial<RouteTerms> = {}) =>
  planRoute(graph.store, task, { targetId: 'writer', hasChooser: false, allowModelCatalog: true, ...terms });
/** What stands between the lines of a block. */
const told = (route: object) => {
  const { injectedContext = '' } = route as { injectedContext?: string };
  const [first, content = '', last, ...more] = injectedContext.split('\n');
  expect([first, last, more]).toEqual(['[Ontology context]', '[/Ontology context]', []]);
  return JSON.parse(content);
};

test.each([
  ['192.168.10.25', 'Is 192.168.10.25 down?', true],
  ['192.168.10.25', 'Look at 192.168.10.25.', true],
  ['192.168.10.25', 'Is 192.168.10.250 down, or x192.168.10.25?', false],
  ['192.168.10.25', 'Not 192.168.10.250 but 192.168.10.25', true],
  ['Core Switch 01', 'what about CORE SWITCH 01 today', true],
  ['Core Switch 01', 'what about core switch', false],
  ['ab', 'ab', false],
  ['核心', '大樓核心交換機', true],
  ['核', '核', false],
  ['Ärzte', 'die ÄRZTE heute', true],
  ['---', 'a --- b', true],
])('"%s" in "%s": %s', (term, task, isThere) => {
  expect(matchesTermInRequest(task.toLowerCase())(term)).toBe(isThere);
});

test('the longest name says what a task is about; its surroundings go into the prompt without what is outdated', () => {
  const entities = [
    { id: 'device:1', kind: 'device', name: 'First', aliases: [{ namespace: 'host', value: 'sw-core-01' }] },
    { id: 'device:2', kind: 'device', name: 'Core Switch 01' },
  ];
  graph.ask('ontology.upsert', { entities });
  graph.add('site:a', 'sop:old', 'sop:new');
  graph.relate('site:a MANAGES device:2');
  for (const id of ['old', 'new']) graph.relate(`device:2 REFERENCES sop:${id}`);
  graph.relate('sop:new SUPERSEDES sop:old');
  const { routing, root, nodes, edges } = told(plan('Why is core switch 01 (sw-core-01) down?', { hasChooser: true }));
  expect([routing, root.id]).toEqual(['Matched alias name:Core Switch 01', 'device:2']);
  expect(nodes.map(({ id }: { id: string }) => id).sort()).toEqual(['device:2', 'site:a', 'sop:new']);
  expect(edges).toHaveLength(2);
});

test('where several things have the name, the prompt tells of each', () => {
  const entities = ['b', 'h'].map((id) => ({ id: `device:${id}`, kind: 'device', name: 'Printer 1' }));
  graph.ask('ontology.upsert', { entities });
  const { root, othersOfTheSameName } = told(plan('Which VLAN is printer 1 in?'));
  expect([root.id, ...othersOfTheSameName.map(({ id }: { id: string }) => id)].sort()).toEqual([
    'device:b',
    'device:h',
  ]);
  graph.ask('ontology.upsert', {
    entities: Array.from({ length: 11 }, (_, n) => ({ id: `device:${n}`, kind: 'device', name: 'Printer 1' })),
  });
  expect(told(plan('Which VLAN is printer 1 in?'))).toMatchObject({ moreOfTheSameName: 2 });
});

test('at a busy place the prompt tells all that is directly at the thing, or how much is left out', () => {
  const switches = Array.from({ length: 150 }, (_, n) => `device:sw-${n}`);
  graph.add('site:plant');
  for (const id of switches) {
    graph.add(id);
    graph.relate(`${id} BELONGS_TO site:plant`);
  }
  graph.relate('device:sw-77 CONNECTS_TO device:sw-1');
  const { edges, coverage, relationLimit } = told(plan('What is device:sw-77 connected to?'));
  expect([edges.length, coverage, relationLimit]).toEqual([2, undefined, expect.stringContaining('directly')]);
  expect(told(plan('What is at site:plant?')).coverage).toMatchObject({ compacted: true, totalEdges: 150 });
});

test('the prompt says when a thing may have more of a past than it tells', () => {
  graph.add('device:sw-1');
  const tell = (second: number) => ({
    ...{ entityId: 'device:sw-1', eventType: 'interface.link_down', severity: 'warn' as const, summary: 'Down' },
    ...{ observedAt: `2026-01-02T03:04:0${second}Z`, provenance: { source: 'test' } },
  });
  for (const second of [1, 2, 3, 4]) graph.ask('ontology.observe', tell(second));
  expect(told(plan('How is device:sw-1?'))).not.toHaveProperty('observationLimit');
  for (const second of [5, 6]) graph.ask('ontology.observe', tell(second));
  const { observations, observationLimit } = told(plan('How is device:sw-1?'));
  expect([observations.length, observationLimit]).toEqual([5, 'Of each thing, at most the latest 5 are here.']);
});

test('without a match, the model gets the candidates, unless data of accounts is in play', () => {
  expect(plan('Hello')).toMatchObject({ reason: 'empty-ontology', injectedContext: null });
  graph.add(...Array.from({ length: 12 }, (_, n) => `device:${n}`));
  const few = plan('  Which one?  ');
  expect(few).not.toHaveProperty('catalogRequest');
  graph.add('device:12');
  const more = plan('  Which one?  ');
  expect(more).toMatchObject({ source: 'skill-or-tool', reason: 'unavailable', catalogRequest: 'Which one?' });
  expect(hasCatalog(`Which one?\n\n${(more as { injectedContext: string }).injectedContext}\nMore.`)).toBe(true);
  const without = plan('Which one?', { allowModelCatalog: false });
  expect(without).toEqual({ source: 'skill-or-tool', reason: 'unavailable', injectedContext: null });
});

test('a chooser gets the likeliest fifty, in a request that is not too large', () => {
  const entities = Array.from({ length: 50 }, (_, n) => ({ id: `device:${n}`, kind: 'device', name: `Pump ${n}` }));
  graph.ask('ontology.upsert', { entities });
  graph.ask('ontology.upsert', { entities: [{ id: 'site:x', kind: 'site', name: 'Harbour' }] });
  const { shortlist } = plan('the pump', { hasChooser: true }) as Extract<RoutePlan, { shortlist: unknown }>;
  expect(shortlist).toHaveLength(50);
  expect(shortlist.map(({ id }) => id)).not.toContain('site:x');
  expect(plan('x '.repeat(12_100), { hasChooser: true })).toMatchObject({ reason: 'input-limit' });
});

test.each([
  ['device:1', 0.5, 'device:1'],
  ['device:1', 0.49, undefined],
  ['none', 1, undefined],
  ['device:9', 1, undefined],
])('the choice of %s with confidence %s', async (choice, confidence, entityId) => {
  const kivo = { enabled: true, choose: async () => ({ choice, confidence }) };
  const shortlist = ['device:1', 'none'].map((id) => ({
    ...{ id, kind: 'device', domain: 'site-diagnostics' as const, name: id, summary: null, aliases: [] },
  }));
  expect((await chooseEntity(kivo, 'Which?', shortlist))?.entityId).toBe(entityId);
});

test('whoever makes agents learns which kinds of things there are, in few words', () => {
  const entityKinds = Array.from({ length: 16 }, (_, n) => ({
    ...{ kind: `kind_${'x'.repeat(50)}_${n}`, domain: 'custom' as const, description: 'A kind.' },
  }));
  expect(told(plan('Make an agent', { targetId: 'create-agent' })).matchedDomains).toHaveLength(3);
  graph.ask('ontology.schema', { action: 'register', entityKinds });
  const names = entityKinds.map(({ kind }, n) => ({ id: `x${n}`, kind, name: 'n'.repeat(256) }));
  graph.ask('ontology.upsert', { entities: names });
  const route = plan('Make an agent', { targetId: 'create-agent' });
  expect(told(route).dataCategories[3]).toMatchObject({ domain: 'custom', entityCount: 16 });
  expect(JSON.stringify(route).length).toBeLessThan(8_500);
});
