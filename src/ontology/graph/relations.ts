import type { RelationRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database.js';
import { records, validAt } from './tables.js';

/** The relations of these rows, in their order. */
export const relationRecords = (database: Database, rows: readonly number[], moment: string): RelationRecordSchema[] =>
  records(
    database,
    `SELECT json_object('id', r.id, 'fromId', r.from_id, 'predicate', r.predicate, 'toId', r.to_id,
       'attributes', json(r.attributes_json), 'validFrom', r.valid_from, 'validTo', r.valid_to,
       'active', json(iif(${validAt('r', '?1')}, 'true', 'false')), 'provenance', json(r.provenance_json)) AS record
     FROM json_each(?2) wanted JOIN ontology_relations r ON r.rowid = wanted.value ORDER BY wanted.key`,
    ...[moment, JSON.stringify(rows)],
  );
