import type { EntityRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { ALIASES, records, validAt } from './tables.js';

/** Builds the whole record where the data is: 4,000 things are one statement. `?1` is the moment asked for. */
const RECORD = `json_object(
  'id', e.id, 'kind', e.kind, 'domain', k.domain, 'name', e.name, 'status', e.status, 'summary', e.summary,
  'attributes', json(e.attributes_json),
  'aliases', json((${ALIASES})),
  'provenance', json(e.provenance_json),
  'supersededBy', json((
    SELECT json_group_array(r.from_id ORDER BY julianday(r.valid_from) DESC, r.rowid DESC) FROM ontology_relations r
    WHERE r.to_id = e.id AND r.predicate = 'SUPERSEDES' AND ${validAt('r', '?1')})),
  'createdAt', e.created_at, 'updatedAt', e.updated_at)`;

/** The things with these ids, in their order and without those that are not there. */
export const hydrateEntities = (database: Database, ids: readonly string[], asOf: string): EntityRecordSchema[] =>
  records(
    database,
    `SELECT ${RECORD} AS record FROM json_each(?2) wanted JOIN ontology_entities e ON e.id = wanted.value
     JOIN ontology_kinds k ON k.kind = e.kind ORDER BY wanted.key`,
    ...[asOf, JSON.stringify(ids)],
  );

export const hydrateEntity = (database: Database, id: string, asOf: string): EntityRecordSchema | null =>
  hydrateEntities(database, [id], asOf)[0] ?? null;

/** The thing that another system calls so. */
export const entityOfAlias = (
  database: Database,
  { namespace, value }: EntityRecordSchema['aliases'][number],
): string | undefined =>
  database.get<{ entity_id: string }>(
    'SELECT entity_id FROM ontology_aliases WHERE namespace = ? AND value = ?',
    ...[namespace, value],
  )?.entity_id;

export const now = (): string => new Date().toISOString();
