import { beforeEach, expect, test } from 'vitest';
import { TestGraph } from './graph.fixture.js';

let graph: TestGraph;
beforeEach(() => {
  graph = new TestGraph();
  graph.add('site:a', 'site:b', 'device:1', 'device:2');
});

const entity = (fields: object) => ({ id: 'device:1', kind: 'device', name: 'One', ...fields });
const written = (fields: object) => {
  graph.ask('ontology.upsert', { entities: [entity(fields)] });
  return graph.ask('ontology.resolve', { id: 'device:1' }).exactMatch;
};
/** Each relation as its ends and the time between them. */
const times = (id: string) =>
  graph
    .from(id, { maxDepth: 1, includeExpiredRelations: true })
    .edges.map(({ toId, validFrom, validTo }) => [toId, validFrom.slice(0, 10), validTo?.slice(0, 10) ?? null])
    .sort();
const day = (date: number) => `2026-05-${String(date).padStart(2, '0')}T00:00:00Z`;

test('an update clears what it leaves out of attributes and status, and keeps the rest', () => {
  const first = written({
    ...{ status: 'lost', summary: 'Core', attributes: { rack: 1 }, provenance: { source: 'mail' } },
    aliases: [{ namespace: 'ip', value: '10.0.0.1' }],
  });
  const second = written({ aliases: [{ namespace: 'host', value: 'one' }] });
  expect(second).toEqual({
    ...first,
    ...{ status: 'active', attributes: {}, updatedAt: expect.any(String) },
    aliases: [
      { namespace: 'host', value: 'one' },
      { namespace: 'ip', value: '10.0.0.1' },
    ],
  });
  expect(written({ summary: '' })?.summary).toBe('');
});

test('what a relation continues, and how long it lasts', () => {
  const { upsertedRelationIds: first } = graph.relate('site:a MANAGES device:1', { validFrom: day(1) });
  // The same moment in another text is the same relation; an end that is left out stays, null opens it again.
  graph.relate('site:a MANAGES device:1', { validFrom: '2026-05-01T00:00:00.000Z', validTo: day(9) });
  expect(graph.relate('site:a MANAGES device:1', { validFrom: day(1) }).upsertedRelationIds).toEqual(first);
  expect(times('site:a')).toEqual([['device:1', '2026-05-01', '2026-05-09']]);
  graph.relate('site:a MANAGES device:1', { validFrom: day(1), validTo: null });
  expect(times('site:a')).toEqual([['device:1', '2026-05-01', null]]);
  // Without its start, the open one is meant. It can end in the past, but not before it began.
  expect(() => graph.relate('site:a MANAGES device:1', { validTo: '2026-04-30T23:59:59.999Z' })).toThrow(
    `Relation 'site:a MANAGES device:1' has validTo '2026-04-30T23:59:59.999Z' earlier than validFrom '${day(1)}'.`,
  );
  graph.relate('site:a MANAGES device:1', { validTo: day(1) });
  expect(times('site:a')).toEqual([['device:1', '2026-05-01', '2026-05-01']]);
});

test('a device that moves leaves its place when the next one begins, in whatever order that is told', () => {
  const move = (to: string, date: number) =>
    graph.relate(`device:1 BELONGS_TO ${to}`, { validFrom: day(date), replaceActiveSamePredicate: true });
  const { upsertedRelationIds: first } = move('site:a', 1);
  graph.add('site:c');
  expect(move('site:c', 20).expiredRelationIds).toEqual(first);
  move('site:b', 10);
  expect(times('device:1')).toEqual([
    ['site:a', '2026-05-01', '2026-05-10'],
    ['site:b', '2026-05-10', '2026-05-20'],
    ['site:c', '2026-05-20', null],
  ]);
  const places = [9, 10, 25].map((date) => graph.from('device:1', { asOf: day(date), maxDepth: 1 }).edges[0]?.toId);
  expect(places).toEqual(['site:a', 'site:b', 'site:c']);
});

test('a planned relation that is told again keeps its time', () => {
  const planned = '2999-01-01T00:00:00Z';
  graph.relate('device:1 BELONGS_TO site:a', { validFrom: day(1) });
  graph.relate('device:1 BELONGS_TO site:b', { validFrom: planned });
  graph.relate('device:1 BELONGS_TO site:b', { replaceActiveSamePredicate: true });
  expect(times('device:1')).toEqual([
    ['site:a', '2026-05-01', '2999-01-01'],
    ['site:b', '2999-01-01', null],
  ]);
});

test.each([
  [{}, 'recorded'],
  [{ validFrom: day(1), attributes: { timeBasis: 'mine' } }, 'source'],
  [{ validFrom: day(1), timeBasis: 'recorded' }, 'recorded'],
  [{ timeBasis: 'unknown' }, 'unknown'],
] as const)('%j: its time is %s', (fields, timeBasis) => {
  graph.relate('site:a MANAGES device:1', { ...fields });
  expect(graph.from('site:a').edges[0]?.attributes).toEqual({ timeBasis });
});

const secret = 'Credentials or secret tokens must not be stored in the ontology.';
const relation = { fromId: 'site:a', predicate: 'MANAGES', toId: 'device:1', provenance: { source: 'test' } };
test.each<[string, object]>([
  ["Unknown entity kind 'gadget'. Register custom kinds", { entities: [entity({ kind: 'gadget' })] }],
  [
    "Alias 'ip:1' is already bound to entity 'device:1'.",
    {
      entities: ['device:1', 'device:2'].map((id) => entity({ id, aliases: [{ namespace: 'ip', value: '1' }] })),
    },
  ],
  ["Unknown relation predicate 'LIKES'.", { relations: [{ ...relation, predicate: 'LIKES' }] }],
  ["Relation source entity 'x' does not exist.", { relations: [{ ...relation, fromId: 'x' }] }],
  ["Relation target entity 'y' does not exist.", { relations: [{ ...relation, toId: 'y' }] }],
  [
    "Predicate 'MANAGES' does not allow source kind 'device' (allowed: site).",
    { relations: [{ ...relation, fromId: 'device:2' }] },
  ],
  [
    "Predicate 'MANAGES' does not allow target kind 'site' (allowed: device).",
    { relations: [{ ...relation, toId: 'site:b' }] },
  ],
  ['Source-time relations require validFrom', { relations: [{ ...relation, timeBasis: 'source' }] }],
  [
    'Unknown effective time cannot also assert validFrom.',
    { relations: [{ ...relation, timeBasis: 'unknown', validFrom: day(1) }] },
  ],
  ['NUL character or half a character', { entities: [entity({ attributes: { note: 'a\0b' } })] }],
  ['NUL character or half a character', { entities: [entity({ attributes: { '\ud800': 1 } })] }],
  [secret, { relations: [{ ...relation, provenance: { source: 'mail', quote: 'the Password : x' } }] }],
  [secret, { entities: [entity({ attributes: { api_key: 'x' } })] }],
  [secret, { entities: [entity({ attributes: { note: `one\nsk-${'a'.repeat(16)}` } })] }],
  [secret, { entities: [entity({ summary: '-----BEGIN OPENSSH PRIVATE KEY-----' })] }],
])('refused whole: %s', (reason, input) => {
  const others = [entity({ id: 'device:new' }), ...((input as { entities?: object[] }).entities ?? [])];
  expect(() => graph.ask('ontology.upsert', { ...input, entities: others } as never)).toThrow(reason);
  expect(graph.ask('ontology.resolve', { id: 'device:new' }).resolved).toBe(false);
});

test('what only sounds like a secret is kept', () => {
  const summary = 'All passwords: see the safe. The password\nis with Ada. C:\\u0000 is no folder.';
  expect(written({ summary, attributes: { passwordAge: 3, key: `sk-${'a'.repeat(15)}` } })?.summary).toBe(summary);
});

test('an agent signs with its own run, and the accounts behind it count from then on', () => {
  const sources = [{ connectionId: '00000000-0000-4000-8000-000000000001', capabilities: ['mail.read'] }];
  const provenance = { source: 'mail', executionId: 'forged' };
  const input = {
    entities: [entity({ provenance }), entity({ id: 'device:2' })],
    relations: [{ ...relation, provenance }],
  };
  graph.ask('ontology.upsert', input, { executionId: 'run', connectionSources: sources });
  const { nodes, edges } = graph.from('site:a');
  expect([...nodes, ...edges].map(({ provenance }) => provenance?.executionId)).toEqual([undefined, 'run', 'run']);
  expect(graph.store.connectionSources()).toEqual(sources);

  const more = [{ connectionId: '00000000-0000-4000-8000-000000000002', capabilities: ['mail.read'] }];
  expect(() =>
    graph.ask('ontology.upsert', { relations: [{ ...relation, toId: 'y' }] }, { connectionSources: more }),
  ).toThrow();
  expect(graph.store.connectionSources()).toEqual(sources);
});

test('a registered kind can demand attributes', () => {
  const entityKinds = [{ kind: 'ticket', domain: 'custom', description: 'A ticket.', requiredAttributes: ['owner'] }];
  const predicates = [{ predicate: 'BLAMES', domain: 'custom', description: 'Blames.', allowedFromKinds: ['ticket'] }];
  graph.ask('ontology.schema', { action: 'register', entityKinds, predicates } as never);
  const add = (attributes: object) =>
    graph.ask('ontology.upsert', { entities: [{ id: 't', kind: 'ticket', name: 'T', attributes }] } as never);
  expect(() => add({ owner: '' })).toThrow("Entity 't' of kind 'ticket' is missing required attribute 'owner'.");
  add({ owner: 0 });
});
