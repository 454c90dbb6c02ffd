import type { Database } from '../../kernel/database.js';
import { supersededAt, validAt } from './tables.js';

/** An item of the knowledge base, and what it speaks of. */
export interface Applicable {
  readonly knowledgeId: string;
  readonly predicate: string;
  readonly targetId: string;
}

/** What the knowledge base says of these things at a moment, in their order. */
export const findApplicable = (database: Database, entityIds: readonly string[], moment: string): Applicable[] =>
  database.all(
    `SELECT r.from_id AS knowledgeId, r.predicate, r.to_id AS targetId
     FROM json_each(?1) thing JOIN ontology_relations r ON r.to_id = thing.value
       AND r.predicate IN ('APPLIES_TO', 'SUPPORTS', 'CONTRADICTS', 'REFERENCES')
     JOIN ontology_entities e ON e.id = r.from_id
     JOIN ontology_kinds k ON k.kind = e.kind AND k.domain = 'knowledge-base'
     WHERE ${validAt('r', '?2')} AND NOT ${supersededAt('r.from_id', '?2')}
     GROUP BY r.from_id, r.predicate, r.to_id ORDER BY min(thing.key), min(r.rowid)`,
    ...[JSON.stringify(entityIds), moment],
  );
