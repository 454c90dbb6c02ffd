import { expect, test } from 'vitest';
import {
  OntologyCandidatesInputSchema,
  OntologyObserveInputSchema,
  OntologyResolveInputSchema,
  OntologySchemaInputSchema,
  OntologySearchInputSchema,
  OntologyTraverseInputSchema,
  OntologyUpsertInputSchema,
} from './ontology-inputs.js';

const upsert = (input: object) => OntologyUpsertInputSchema.safeParse(input);
const entity = (fields: object) =>
  upsert({ entities: [{ id: 'device:sw-1/Gi1.0', kind: 'device', name: 'sw-1', ...fields }] });
const relation = (fields: object) =>
  upsert({ relations: [{ fromId: 'a', predicate: 'MANAGES', toId: 'b', provenance: { source: 'mail' }, ...fields }] });
const resolve = (input: object) => OntologyResolveInputSchema.safeParse(input);
const traverse = (input: object) => OntologyTraverseInputSchema.safeParse(input);
const continued = (cursor: string) => OntologyCandidatesInputSchema.safeParse({ request: 'r', cursor });
const observation = { eventType: 'link.down', summary: 'Down', provenance: { source: 'syslog' } };

test.each([
  ['an entity', entity({})],
  ['a relation in force since a moment in UTC', relation({ validFrom: '2026-01-01T00:00:00Z' })],
  ['a registration of nothing', OntologySchemaInputSchema.safeParse({ action: 'register' })],
  ['a search in any namespace', OntologySearchInputSchema.safeParse({ namespace: 'ERP', query: '' })],
  ['the first cursor', continued('0123456789abcdef.0')],
  ['the last cursor', continued('0123456789abcdef.9007199254740991')],
])('accepted: %s', (_, { error }) => {
  expect(error).toBeUndefined();
});

test.each([
  ['an upsert of nothing', upsert({ relations: [] }), 'Upsert requires at least one entity or relation.'],
  ['51 entities', upsert({ entities: Array(51).fill({ id: 'a', kind: 'device', name: 'a' }) }), 'entities'],
  ['an id with a blank', entity({ id: 'a b' }), 'Identifiers may contain only'],
  ['a kind in capitals', entity({ kind: 'Device' }), 'Entity kind must be snake_case.'],
  [
    'an alias in capitals',
    entity({ aliases: [{ namespace: 'ERP', value: '1' }] }),
    'Alias namespace must be lowercase',
  ],
  ['a predicate in small letters', relation({ predicate: 'Manages' }), 'Relation predicate must be UPPER_SNAKE_CASE.'],
  ['a relation from nowhere', relation({ provenance: undefined }), 'provenance'],
  ['a local time', relation({ validFrom: '2026-01-01T08:00:00+08:00' }), 'validFrom'],
  ['a question about nothing', resolve({}), 'Provide at least one of id, alias, or query.'],
  ['an observation of nothing', OntologyObserveInputSchema.safeParse(observation), 'Provide either entityId or alias'],
  ['a walk from nowhere', traverse({}), 'Provide either startEntityId or startAlias.'],
  ['a walk of six steps', traverse({ startEntityId: 'a', maxDepth: 6 }), 'maxDepth'],
  ['a cursor past all numbers', continued('0123456789abcdef.9007199254740992'), 'Cursor offset must be a safe integer'],
  ['a cursor with a leading zero', continued('0123456789abcdef.01'), 'cursor'],
  ['a cursor in capitals', continued('0123456789ABCDEF.1'), 'cursor'],
])('refused: %s', (_, { error }, reason) => {
  expect(error?.message).toContain(reason);
});

test('fields that nobody asked for are dropped everywhere but in a candidates request', () => {
  expect(resolve({ id: ' a ', note: 1, alias: { namespace: 'erp', value: 'x', note: 1 } }).data).toEqual({
    id: 'a',
    alias: { namespace: 'erp', value: 'x' },
  });
  expect(OntologyCandidatesInputSchema.safeParse({ request: 'r', note: 1 }).success).toBe(false);
});
