/*
 * Checks what a reader of the ontology graph gets back: observations, searches, walks from one
 * thing to its neighbours, pages of candidates and the vocabulary. The tests start from a fresh
 * TestGraph, fill it through the same operations a caller would use and compare the replies.
 * Several of them write again after a first read, so that an answer left over from before the
 * write would show. Others fill the graph until a reply no longer fits its byte budget and check
 * what is shortened or dropped.
 */
import { beforeEach, expect, test } from 'vitest';
import { JSON_PAYLOAD_BUDGET } from '../../contracts/limits.js';
import { jsonBytes } from '../../contracts/request.js';
import { TestGraph } from './graph.fixture.js';

let graph: TestGraph;
beforeEach(() => {
  graph = new TestGraph();
});
const ids = (items: readonly { id: string }[]) => items.map(({ id }) => id);
/**
 * The padding makes the order of the texts the order of the numbers: devices(30) ends with
 * device:0029, and device:0002 comes before device:0010.
 */
const devices = (count: number) => Array.from({ length: count }, (_, n) => `device:${String(n).padStart(4, '0')}`);
/** An upsert takes fifty of them. */
const addAll = (all: readonly string[]) => {
  for (let at = 0; at < all.length; at += 50) graph.add(...all.slice(at, at + 50));
};

test('an event is recorded once, however often it is reported', () => {
  graph.add('device:1', 'device:2');
  const event = {
    ...{
      entityId: 'device:1',
      sourceEventId: '7',
      eventType: 'port.down',
      summary: 'Down',
      observedAt: '2026-05-01T00:00:00Z',
    },
    ...{ payload: { port: 1, vlan: 2 }, provenance: { source: 'syslog', quote: 'DOWN' } },
  };
  // Later reports run as 'second' unless told otherwise, so a reply that still carries the
  // executionId 'first' shows that the stored record came back and no new one was written.
  const report = (changes: object = {}, executionId = 'second') =>
    graph.ask('ontology.observe', { ...event, ...changes }, { executionId }).observation;
  const first = report({}, 'first');
  expect(first.provenance).toEqual({ source: 'syslog', quote: 'DOWN', executionId: 'first' });
  // A report without a time is no contradiction: it gets the stored record with the stored time.
  expect(report({ observedAt: undefined })).toEqual(first);
  // The same moment written with milliseconds and the same payload with its keys in another order
  // count as equal.
  expect(report({ observedAt: '2026-05-01T00:00:00.000Z', payload: { vlan: 2, port: 1 } })).toEqual(first);
  // Each of these differs in one respect under the same entity, source and sourceEventId. None may
  // overwrite the record or pass for a repetition, and a missing quote counts as a difference too.
  for (const other of [
    { summary: 'Up' },
    { severity: 'warn' },
    { payload: {} },
    { provenance: { source: 'syslog' } },
  ]) {
    expect(() => report(other)).toThrow('sourceEventId already identifies a different observation');
  }
  // A sourceEventId is unique only within one entity and one source, so '7' may stand for three
  // records: two at device:1, from syslog and mail, and one at device:2.
  const others = [report({ entityId: 'device:2' }), report({ provenance: { ...event.provenance, source: 'mail' } })];
  expect(new Set(ids([first, ...others])).size).toBe(3);
  expect(graph.from('device:1').observations).toHaveLength(2);
  expect(() => report({ entityId: undefined, alias: { namespace: 'ip', value: '1' } })).toThrow(
    "Could not resolve alias 'ip:1' to an entity.",
  );
});

test('a text is found whatever its case, in names, ids, summaries, attributes and aliases', () => {
  const entities = [
    { id: 'site:1', kind: 'site', name: 'Ärztehaus Zürich' },
    { id: 'site:2', kind: 'site', name: 'Two', aliases: [{ namespace: 'map', value: 'ÄRZTE-2' }] },
    { id: 'site:3', kind: 'site', name: 'İstanbul', attributes: { owner: 'Ärztin' } },
    { id: 'site:4', kind: 'site', name: '核心交換機', summary: 'SWITCH a-b' },
  ];
  graph.ask('ontology.upsert', { entities });
  // Sorted because search puts the most recently updated first, while this test asks only which
  // things are found.
  const found = (query: string) => ids(graph.ask('ontology.search', { query }).items).sort();
  // The three hits come from a name, an alias and an attribute. The longer 'ÄRZTE' loses site:3,
  // as 'Ärztin' goes on with an i.
  expect(found('ärzt')).toEqual(['site:1', 'site:2', 'site:3']);
  expect(found('ÄRZTE')).toEqual(['site:1', 'site:2']);
  // Neither 'A_B' nor 'zÜr%' stands in the data like that, yet each finds its one thing and
  // nothing else.
  expect([found('İstanbul'), found('交換'), found('switch A_B'), found('zÜr%')]).toEqual([
    ['site:3'],
    ['site:4'],
    ['site:4'],
    ['site:1'],
  ]);
  // The thing named by id comes first though the text does not match it; the text matches follow
  // by id. site:3 is absent because resolve does not look into attributes, unlike search.
  expect(ids(graph.ask('ontology.resolve', { query: 'ärzt', id: 'site:4' }).matches)).toEqual([
    'site:4',
    'site:1',
    'site:2',
  ]);
});

test('search leaves out what is superseded, and pages through the rest', () => {
  graph.add('sop:1', 'sop:2', 'decision:3', 'device:4');
  graph.relate('sop:2 SUPERSEDES sop:1');
  const search = (input: object) => graph.ask('ontology.search', input);
  expect(ids(search({ domain: 'knowledge-base' }).items)).toEqual(['decision:3', 'sop:2']);
  expect(search({ kinds: ['sop'], includeSupersededKnowledge: true }).total).toBe(2);
  // Three of the four things remain without sop:1. The page ends at 0 + 2, which is below 3, so 2
  // is the next offset.
  expect(search({ limit: 2 })).toMatchObject({ total: 3, nextOffset: 2, complete: false });
  // An offset at the very end gives an empty page that still tells the total and counts as
  // complete.
  expect(search({ offset: 3 })).toEqual({ items: [], total: 3, nextOffset: null, complete: true });
  // Ending the relation now makes sop:1 current again for the searches that follow, so both sops
  // are counted.
  graph.relate('sop:2 SUPERSEDES sop:1', { validTo: new Date().toISOString() });
  expect(search({ kinds: ['sop'] }).total).toBe(2);
});

test('the surroundings of a thing, with what the knowledge base says of them', () => {
  const since = { validFrom: '2026-05-01T00:00:00Z' };
  graph.add('device:a', 'device:b', 'device:c', 'sop:old', 'sop:new');
  for (const relation of [
    'device:a CONNECTS_TO device:b',
    'device:b CONNECTS_TO device:c',
    'device:c CONNECTS_TO device:a',
  ]) {
    graph.relate(relation, since);
  }
  graph.relate('sop:old APPLIES_TO device:b', since);
  const around = graph.from('device:a');
  expect(ids(around.nodes)).toEqual(['device:a', 'device:b', 'device:c']);
  // The depth of an edge is the step that first crosses it. Both b and c are reached in step 1,
  // but the edge between them is met only when step 2 goes on from b.
  expect(around.edges.map(({ fromId, toId, depth }) => `${fromId} ${toId} ${depth}`).sort()).toEqual([
    'device:a device:b 1',
    'device:b device:c 2',
    'device:c device:a 1',
  ]);
  const known = () =>
    graph
      .from('device:a')
      .applicableKnowledge.map(({ knowledge, targetEntityId }) => `${knowledge.id} ${targetEntityId}`);
  expect(known()).toEqual(['sop:old device:b']);
  graph.relate('sop:new SUPERSEDES sop:old', since);
  // sop:old no longer counts once it is superseded, and sop:new does not inherit its target: it
  // has no APPLIES_TO of its own.
  expect(known()).toEqual([]);
  // The default walk above left sop:old out of the nodes; asking for its predicate by name brings
  // it in.
  expect(ids(graph.from('device:b', { direction: 'inbound', predicates: ['APPLIES_TO'] }).nodes)).toEqual([
    'device:b',
    'sop:old',
  ]);
  // From a piece of knowledge its own relations are followed without being asked for: SUPERSEDES
  // backwards to sop:new and APPLIES_TO forwards to device:b.
  expect(ids(graph.from('sop:old', { maxDepth: 1 }).nodes)).toEqual(['sop:old', 'sop:new', 'device:b']);
});

test('what is related follows each change, seen from either end', () => {
  graph.add('site:a', 'device:1', 'device:2');
  const around = (id: string) => ids(graph.from(id).nodes);
  graph.relate('site:a MANAGES device:1');
  expect(around('device:1')).toEqual(['device:1', 'site:a']);
  // The new relation takes the place of site:a's earlier MANAGES, so device:1 must lose its
  // neighbour although it is not named in this call.
  graph.relate('site:a MANAGES device:2', { replaceActiveSamePredicate: true });
  expect([around('device:1'), around('device:2')]).toEqual([['device:1'], ['device:2', 'site:a']]);

  graph.relate('device:1 REFERENCES device:2');
  expect(around('device:2')).toEqual(['device:2', 'site:a', 'device:1']);
  // Only the kind changes here, not the relation. Still device:1 has to move from the nodes around
  // device:2 to the knowledge that applies to it.
  graph.ask('ontology.upsert', { entities: [{ id: 'device:1', kind: 'note', name: 'It is a note after all' }] });
  expect(around('device:2')).toEqual(['device:2', 'site:a']);
  expect(ids(graph.from('device:2').applicableKnowledge.map(({ knowledge }) => knowledge))).toEqual(['device:1']);
});

test('new relations are seen whether little or all of the graph was read before', () => {
  const all = devices(600);
  addAll(['site:hub', ...all]);
  const around = (id: string) => ids(graph.from(id, { maxDepth: 1 }).nodes);
  const [first = '', second = '', last = ''] = [...all.slice(0, 2), ...all.slice(-1)];
  graph.relate(`${first} CONNECTS_TO ${second}`);
  // Reads just a small part of the graph. The relations of the hub, written next, must
  // nevertheless show up around things that were already read.
  expect(around(first)).toEqual([first, second]);
  for (let at = 0; at < all.length; at += 100) {
    const relations = all.slice(at, at + 100).map((toId) => ({ fromId: 'site:hub', predicate: 'MANAGES', toId }));
    graph.ask('ontology.upsert', {
      relations: relations.map((relation) => ({ ...relation, provenance: { source: 's' } })),
    });
  }
  expect(around(second)).toEqual([second, 'site:hub', first]);
  // The hub and its 600 devices: from here on the whole graph has been walked, and the relation
  // added below must be seen all the same.
  expect(graph.from('site:hub').coverage?.totalNodes).toBe(601);
  graph.add('device:new');
  graph.relate(`device:new CONNECTS_TO ${last}`);
  expect(around(last)).toEqual([last, 'device:new', 'site:hub']);
});

test('observations are the latest until the moment asked for, by moments and not by their texts', () => {
  graph.add('device:a');
  // The first two lie within one second, where texts mislead: '01.500Z' sorts before '01Z' because
  // a dot comes before Z, yet it is half a second later.
  const times = ['2026-05-01T10:00:01Z', '2026-05-01T10:00:01.500Z', '2026-05-01T10:00:00Z', '2026-05-02T00:00:00Z'];
  for (const observedAt of times) {
    graph.ask('ontology.observe', {
      ...{ entityId: 'device:a', eventType: 'e', summary: observedAt, observedAt, provenance: { source: 's' } },
    });
  }
  const seen = (asOf: string, observationLimitPerEntity: number) =>
    graph.from('device:a', { asOf, observationLimitPerEntity }).observations.map(({ summary }) => summary);
  expect(seen('2026-05-01T10:00:02Z', 5)).toEqual([times[1], times[0], times[2]]);
  // At 01.200 the observation of 01.500 is still to come, so the newest one is that of 01, even
  // though both share the second that was asked for.
  expect(seen('2026-05-01T10:00:01.200Z', 1)).toEqual([times[0]]);
  expect(seen('2026-05-03T00:00:00Z', 2)).toEqual([times[3], times[1]]);
});

test.each([40, 400])('a thing with %i neighbours fits a reply, and says what is left out', (count) => {
  const all = devices(count);
  addAll(all);
  graph.ask('ontology.upsert', {
    entities: [
      { id: 'site:hub', kind: 'site', name: 'Hub', summary: 'h'.repeat(2_000), attributes: { rows: 'r'.repeat(500) } },
    ],
  });
  // The quotes alone come to 36,000 characters for 40 neighbours and 360,000 for 400, so both
  // replies have to be compacted.
  const provenance = { source: 'mail', quote: 'q'.repeat(900) };
  for (let at = 0; at < count; at += 100) {
    const relations = all
      .slice(at, at + 100)
      .map((toId) => ({ fromId: 'site:hub', predicate: 'MANAGES', toId, provenance }));
    graph.ask('ontology.upsert', { relations });
  }
  const { coverage, root, nodes, edges, ...rest } = graph.from('site:hub');
  // The totals count what the graph holds, not what is left in the reply.
  expect(coverage).toMatchObject({ compacted: true, totalNodes: count + 1, totalEdges: count });
  // The thing asked about keeps its full summary and attributes, however much is cut from its
  // neighbours.
  expect([root.summary?.length, root.attributes.rows]).toEqual([2_000, 'r'.repeat(500)]);
  const isAll = count === 40;
  // With 40 neighbours it is enough to shorten, and nothing is dropped. With 400 only two edges
  // remain, but the root still leads the nodes.
  if (isAll) expect([nodes.length, edges.length]).toEqual([41, 40]);
  else expect([root.id, nodes[0]?.id, edges.length]).toEqual(['site:hub', 'site:hub', 2]);
  const bytes = jsonBytes({ coverage, root, nodes, edges, ...rest });
  expect(bytes).toBeLessThanOrEqual(JSON_PAYLOAD_BUDGET);
  expect(bytes).toBeGreaterThan(isAll ? 0 : JSON_PAYLOAD_BUDGET - 400); // no room is wasted
});

test('candidates come in pages that belong to one request and one state of the graph', () => {
  addAll(devices(30));
  graph.ask('ontology.upsert', {
    entities: [{ id: 'device:x', kind: 'device', name: 'Duplicate scans', summary: '核心' }],
  });
  const request = 'Which controller handles duplicate scans? 核心交換機';
  const page = (input: object = {}) => graph.ask('ontology.candidates', { request, ...input });
  const first = page();
  expect(first).toMatchObject({ offset: 0, total: 31 });
  // The words it shares with the request are in its name and summary. A candidate carries these
  // and its id, nothing more.
  expect(first.items[0]).toEqual({ id: 'device:x', name: 'Duplicate scans', summary: '核心' });
  const second = page(first.nextInput ?? {});
  const third = page(second.nextInput ?? {});
  expect([first, second, third].map(({ items }) => items.length)).toEqual([12, 12, 7]);
  // 12 + 12 + 7 distinct ids make up the total of 31, so the pages neither overlap nor leave a
  // gap.
  expect(new Set([first, second, third].flatMap(({ items }) => ids(items))).size).toBe(31);
  expect(third.nextInput).toBeNull();

  const walk = graph.ask('ontology.traverse', { startEntityId: 'device:x' }, { catalogRequest: request });
  // A walk that starts from a candidate of the first page brings the second page along, which
  // saves asking for it. From the last page there is nothing more to bring.
  expect(walk.nextCandidates).toEqual(second);
  const last = graph.ask('ontology.traverse', { startEntityId: third.items[0]?.id }, { catalogRequest: request });
  expect(last).not.toHaveProperty('nextCandidates');

  graph.add('device:0029'); // it is the latest now
  expect(() => page(second.nextInput ?? {})).toThrow('Candidate catalog changed or cursor is invalid.');
  expect(() => page({ cursor: first.nextInput?.cursor?.replace(/\d+$/, '31') })).toThrow('Candidate catalog changed');
});

test('tells what the graph can hold and does hold', () => {
  const inspect = (input: object = {}) => graph.ask('ontology.schema', { action: 'inspect', ...input });
  const { entityKinds, predicates, dataCategories } = inspect();
  expect([entityKinds.length, predicates.length, dataCategories.length]).toEqual([21, 18, 3]);
  expect(inspect({ domain: 'custom' })).toEqual({ entityKinds: [], predicates: [], dataCategories: [] });

  graph.add('device:1', 'device:2', 'device:3', 'device:4', 'site:1');
  // The critical event is reported first but happened a day later, so latestSeverity has to go by
  // observedAt and not by the order of reports.
  for (const [severity, observedAt] of [
    ['critical', '2026-05-02T00:00:00Z'],
    ['info', '2026-05-01T00:00:00Z'],
  ] as const) {
    graph.ask('ontology.observe', {
      entityId: 'site:1',
      eventType: 'e',
      severity,
      observedAt,
      summary: 's',
      provenance: { source: 's' },
    });
  }
  // All four devices are counted, but only three are named as samples.
  expect(inspect({ domain: 'site-diagnostics' }).dataCategories[0]).toMatchObject({
    entityCount: 5,
    populatedKinds: [
      { kind: 'device', count: 4, sampleNames: ['device:1', 'device:2', 'device:3'] },
      { kind: 'site', count: 1 },
    ],
    observedEvents: [{ eventType: 'e', count: 2, latestSeverity: 'critical' }],
  });
});

test('registers kinds and what relates them, but redefines nothing that is built in', () => {
  // The long descriptions are there to push the vocabulary beyond the budget later on: 161 kinds
  // with 400 characters each are 64,400 characters.
  const kind = (name: string, description = 'd'.repeat(400)) =>
    ({ kind: name, domain: 'custom', description }) as const;
  const register = (input: object) => graph.ask('ontology.schema', { action: 'register', ...input } as never);
  expect(() => register({ entityKinds: [kind('ticket'), kind('device')] })).toThrow(
    "Cannot overwrite built-in entity kind 'device'.",
  );
  const predicate = { predicate: 'BLAMES', domain: 'custom', description: 'Blames.', allowedFromKinds: ['ticket'] };
  // 'ticket' came before 'device' in the refused call, so it had already been written when that
  // call failed. That it is unknown here shows that a refused registration leaves nothing behind.
  expect(() => register({ predicates: [predicate] })).toThrow(
    "Predicate 'BLAMES' references unregistered entity kind 'ticket'.",
  );
  register({ entityKinds: [kind('ticket')], predicates: [predicate] });
  for (let n = 0; n < 160; n += 16) {
    register({ entityKinds: Array.from({ length: 16 }, (_, at) => kind(`kind_${n + at}`)) });
  }
  const all = graph.ask('ontology.schema', { action: 'inspect' });
  expect(jsonBytes(all)).toBeLessThanOrEqual(JSON_PAYLOAD_BUDGET);
  // 21 built in, the ticket and 160 more: shortening the entries was enough, and no kind was
  // dropped from the list.
  expect(all.entityKinds).toHaveLength(182);
});
