import type { OntologyRelationUpsertSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { Database } from '../../kernel/database/database.js';
import { OntologyError } from '../ontology-error.js';
import { validAt } from './tables.js';
import { getPredicateDef, type PredicateDefinition } from './vocabulary.js';

interface Continued {
  readonly id: string;
  readonly valid_from: string;
  readonly valid_to: string | null;
}

/** Times are compared as moments: one moment has several texts. */
const isEarlier = (left: string, right: string): boolean => Date.parse(left) < Date.parse(right);
const earlier = (left: string | null, right: string | null): string | null =>
  left === null || (right !== null && isEarlier(right, left)) ? right : left;

/** Gives the id of the relation and of those that it has ended. `time` is now. */
export function upsertRelation(
  database: Database,
  relation: OntologyRelationUpsertSchema,
  time: string,
): { id: string; expired: string[] } {
  const { fromId, predicate, toId, validFrom, validTo, timeBasis, provenance } = relation;
  checkEnds(database, relation);
  if (timeBasis === 'source' && !validFrom) {
    refuse('ONTOLOGY_INVALID_INPUT', 'Source-time relations require validFrom supported by the cited source.');
  }
  if (timeBasis === 'unknown' && validFrom) {
    refuse('ONTOLOGY_INVALID_INPUT', 'Unknown effective time cannot also assert validFrom.');
  }
  const continued = findContinued(database, relation);
  const start = validFrom ?? time;
  const since = continued?.valid_from ?? start;
  if (validTo && isEarlier(validTo, since)) {
    refuse(
      'ONTOLOGY_INVALID_INPUT',
      `Relation '${fromId} ${predicate} ${toId}' has validTo '${validTo}' earlier than validFrom '${since}'.`,
    );
  }

  // One that is continued and has yet to begin replaces the others when it does.
  const from = isEarlier(start, since) ? since : start;
  const replaces = relation.replaceActiveSamePredicate;
  let end = earlier(validTo ?? null, replaces ? nextStart(database, relation, from) : null);
  const expired = replaces ? endOthers(database, relation, from) : [];

  const attributes = JSON.stringify({
    ...relation.attributes,
    timeBasis: timeBasis ?? (validFrom ? 'source' : 'recorded'),
  });
  if (continued) {
    if (validTo === undefined) end = earlier(end, continued.valid_to);
    database.run(
      'UPDATE ontology_relations SET attributes_json = ?, valid_to = ?, provenance_json = ? WHERE id = ?',
      ...[attributes, end, JSON.stringify(provenance), continued.id],
    );
    return { id: continued.id, expired };
  }
  const id = `rel:${crypto.randomUUID()}`;
  database.run(
    'INSERT INTO ontology_relations VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
    ...[id, fromId, predicate, toId, attributes, start, end, JSON.stringify(provenance), time],
  );
  return { id, expired };
}

function refuse(...reason: ConstructorParameters<typeof OntologyError>): never {
  throw new OntologyError(...reason);
}

function checkEnds(database: Database, { fromId, predicate, toId }: OntologyRelationUpsertSchema): void {
  const definition = getPredicateDef(database, predicate);
  if (!definition) {
    const reason = `Unknown relation predicate '${predicate}'. Register custom predicates via ontology.schema first.`;
    refuse('ONTOLOGY_SCHEMA_VIOLATION', reason);
  }
  const kindOf = (id: string, end: 'source' | 'target'): string =>
    database.get<{ kind: string }>('SELECT kind FROM ontology_entities WHERE id = ?', id)?.kind ??
    refuse('ONTOLOGY_ENTITY_NOT_FOUND', `Relation ${end} entity '${id}' does not exist.`);
  const kinds = { source: kindOf(fromId, 'source'), target: kindOf(toId, 'target') };
  allow(definition, 'source', kinds.source, definition.allowedFromKinds);
  allow(definition, 'target', kinds.target, definition.allowedToKinds);
}

function allow({ predicate }: PredicateDefinition, end: string, kind: string, allowed: readonly string[]): void {
  if (allowed.length === 0 || allowed.includes(kind)) return;
  const reason = `Predicate '${predicate}' does not allow ${end} kind '${kind}' (allowed: ${allowed.join(', ')}).`;
  refuse('ONTOLOGY_SCHEMA_VIOLATION', reason);
}

/** The relation that the input speaks of again: the one with that start, or else the latest that is open. */
const findContinued = (
  database: Database,
  { fromId, predicate, toId, validFrom }: OntologyRelationUpsertSchema,
): Continued | undefined =>
  database.get<Continued>(
    `SELECT id, valid_from, valid_to FROM ontology_relations
     WHERE from_id = ?1 AND predicate = ?2 AND to_id = ?3
       AND CASE WHEN ?4 IS NULL THEN valid_to IS NULL ELSE julianday(valid_from) = julianday(?4) END
     ORDER BY julianday(valid_from) DESC LIMIT 1`,
    ...[fromId, predicate, toId, validFrom ?? null],
  );

/** When a later relation of the same kind takes over. */
const nextStart = (database: Database, { fromId, predicate }: OntologyRelationUpsertSchema, from: string) =>
  database.get<{ valid_from: string }>(
    `SELECT valid_from FROM ontology_relations
     WHERE from_id = ? AND predicate = ? AND julianday(valid_from) > julianday(?)
     ORDER BY julianday(valid_from) LIMIT 1`,
    ...[fromId, predicate, from],
  )?.valid_from ?? null;

const endOthers = (database: Database, { fromId, predicate, toId }: OntologyRelationUpsertSchema, from: string) =>
  database
    .all<{ id: string }>(
      `UPDATE ontology_relations AS r SET valid_to = ?1
       WHERE r.from_id = ?2 AND r.predicate = ?3 AND r.to_id <> ?4 AND ${validAt('r', '?1')} RETURNING id`,
      ...[from, fromId, predicate, toId],
    )
    .map(({ id }) => id);
