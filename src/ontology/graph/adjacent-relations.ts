import type { OntologyTraverseInputSchema } from '../../contracts/ontology/ontology.js';
import type { RelationRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database.js';
import { records, validAt } from './tables.js';

export interface AdjacencyFilter extends Pick<OntologyTraverseInputSchema, 'direction' | 'predicates'> {
  readonly moment: string;
  /** Relations that are valid at another moment count too. */
  readonly includeExpired: boolean;
  /** Leaves out what the knowledge base says of other things, unless certain predicates are asked for. */
  readonly excludeKnowledgeEdges: boolean;
}

/** The number of a relation's row, and the thing at its other end. */
export type AdjacentRelation = readonly [row: number, neighbour: string];

const ENDS = { outbound: ['from_id'], inbound: ['to_id'], both: ['from_id', 'to_id'] } as const;

const relationsAt = (end: 'from_id' | 'to_id', isSecond: boolean): string => `
  SELECT r.rowid AS row, r.from_id, r.to_id, r.predicate, r.valid_from, thing.key AS place,
    ${end === 'from_id' ? 'r.to_id' : 'r.from_id'} AS neighbour
  FROM json_each(?1) thing JOIN ontology_relations r ON r.${end} = thing.value
  WHERE (?3 OR (${validAt('r', '?2')})) AND CASE
    WHEN json_array_length(?4) > 0 THEN r.predicate IN (SELECT value FROM json_each(?4))
    WHEN ?5 AND r.predicate IN ('APPLIES_TO', 'SUPERSEDES', 'SUPPORTS', 'CONTRADICTS', 'REFERENCES')
      THEN NOT EXISTS (SELECT 1 FROM ontology_entities e JOIN ontology_kinds k ON k.kind = e.kind
        WHERE e.id = r.from_id AND k.domain = 'knowledge-base')
    ELSE TRUE END ${isSecond ? 'AND r.from_id <> r.to_id' : ''}`;

/**
 * The relations at each of these things, in their order; at one thing, mere references come last. They come as one text,
 * since ten thousand rows take longer to hand over than to find.
 */
export function queryAdjacentRelations(
  database: Database,
  entityIds: readonly string[],
  { direction, predicates = [], moment, includeExpired, excludeKnowledgeEdges }: AdjacencyFilter,
): AdjacentRelation[] {
  const found = database.get<{ list: string }>(
    `SELECT json_group_array(json_array(row, neighbour)
       ORDER BY place, predicate = 'REFERENCES', valid_from DESC, from_id, predicate, to_id) AS list
     FROM (${ENDS[direction].map((end, at) => relationsAt(end, at > 0)).join(' UNION ALL ')})`,
    ...[JSON.stringify(entityIds), moment, Number(includeExpired)],
    ...[JSON.stringify(predicates), Number(excludeKnowledgeEdges)],
  );
  return JSON.parse(found?.list ?? '[]');
}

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
