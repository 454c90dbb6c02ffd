import type { OntologyTraverseInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { RelationRecordSchema, TraversalSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { OntologyError } from '../ontology-error.js';
import { entityOfAlias, hydrateEntities, hydrateEntity, now } from './entities.js';
import { fitsReply } from './fitting.js';
import type { KnownRelation, KnownRelations, RelatedThing } from './known-relations.js';
import { recentObservations } from './recent-observations.js';
import { RelationsAt } from './relations-at.js';
import { records, validAt } from './tables.js';
import { compact } from './traversal-compaction.js';

/**
 * More records than these never fit a reply, however short they are, so the others are only counted. The neighbours of a
 * busy thing would all be read to be left out.
 */
const MOST_SHOWN = 200;

/** What lies around a thing, as it was related at one moment. */
export function traverse(
  database: Database,
  known: KnownRelations,
  input: OntologyTraverseInputSchema,
): TraversalSchema {
  const moment = input.asOf ?? now();
  const startId = findStart(database, input);
  const root = hydrateEntity(database, startId, moment);
  if (!root) throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', `Start entity '${startId}' does not exist.`);
  const relations = new RelationsAt(known, moment);
  const { reached, crossed, isReached } = relations.expand(startId, {
    ...input,
    includeExpired: input.includeExpiredRelations && input.asOf === undefined,
    excludeKnowledgeEdges: root.domain !== 'knowledge-base',
  });
  const each = input.includeObservations ? input.observationLimitPerEntity : 0;
  const { total, observations } = recentObservations(database, idsOf(reached), { moment, each, most: MOST_SHOWN });
  const applicable = input.includeKnowledge ? relations.applicableTo(reached) : [];
  const shown = crossed.slice(0, MOST_SHOWN);
  const edges = relationRecords(
    database,
    shown.map(({ relation }) => relation.row),
    moment,
  ).map((edge, at) => ({ ...edge, depth: shown[at]?.depth }));

  const read = (things: readonly RelatedThing[], knowledge: readonly KnownRelation[]): TraversalSchema => ({
    root,
    nodes: hydrateEntities(database, idsOf(things), moment),
    edges,
    observations,
    applicableKnowledge: hydrateEntities(database, idsOf(knowledge.map(({ from }) => from)), moment).map(
      (entity, at) => ({
        knowledge: entity,
        predicate: knowledge[at]?.predicate ?? '',
        targetEntityId: knowledge[at]?.to.id ?? '',
      }),
    ),
  });
  const coverage = {
    compacted: true,
    totalNodes: reached.length,
    totalEdges: crossed.length,
    totalObservations: total,
    totalApplicableKnowledge: applicable.length,
  } as const;
  if (Math.max(reached.length, crossed.length, total, applicable.length) <= MOST_SHOWN) {
    const whole = read(reached, applicable);
    if (fitsReply(whole)) return whole;
  }
  const beyond = applicable.filter(({ from, to }) => to.id === startId || !isReached(from));
  return compact({ coverage, ...read(nearest(relations, reached), beyond.slice(0, MOST_SHOWN)) });
}

function findStart(database: Database, { startEntityId, startAlias: alias }: OntologyTraverseInputSchema): string {
  const id = startEntityId ?? (alias && entityOfAlias(database, alias));
  if (id !== undefined) return id;
  const reason = `Could not resolve startAlias '${alias?.namespace}:${alias?.value}'.`;
  throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', reason);
}

const idsOf = (things: readonly RelatedThing[]): string[] => things.map(({ id }) => id);

/** Those of the things that can be shown at all: the ones that are superseded go first, then the farthest. */
function nearest({ isSuperseded }: RelationsAt, things: readonly RelatedThing[]): RelatedThing[] {
  let surplus = things.length - MOST_SHOWN;
  return things
    .filter((thing, at) => at === 0 || !(surplus > 0 && isSuperseded(thing) && surplus-- > 0))
    .slice(0, MOST_SHOWN);
}

/** The relations of these rows, in their order. */
const relationRecords = (database: Database, rows: readonly number[], moment: string): RelationRecordSchema[] =>
  records(
    database,
    `SELECT json_object('id', r.id, 'fromId', r.from_id, 'predicate', r.predicate, 'toId', r.to_id,
       'attributes', json(r.attributes_json), 'validFrom', r.valid_from, 'validTo', r.valid_to,
       'active', json(iif(${validAt('r', '?1')}, 'true', 'false')), 'provenance', json(r.provenance_json)) AS record
     FROM json_each(?2) wanted JOIN ontology_relations r ON r.rowid = wanted.value ORDER BY wanted.key`,
    ...[moment, JSON.stringify(rows)],
  );
