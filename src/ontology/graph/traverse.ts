import type { OntologyTraverseInputSchema } from '../../contracts/ontology/ontology.js';
import type { TraversalSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database.js';
import { OntologyError } from '../ontology-error.js';
import { type AdjacencyFilter, queryAdjacentRelations, relationRecords } from './adjacent-relations.js';
import { type Applicable, findApplicable } from './applicable-knowledge.js';
import { entityOfAlias, hydrateEntities, hydrateEntity, now } from './entities.js';
import { fitsReply } from './fitting.js';
import { recentObservations } from './recent-observations.js';
import { supersededAt } from './tables.js';
import { compact } from './traversal-compaction.js';

/**
 * More records than these never fit a reply, however short they are, so the others are only counted. The neighbours of a
 * busy thing would all be read to be left out.
 */
const MOST_SHOWN = 200;

/** What lies around a thing, as it was related at one moment. */
export function traverse(database: Database, input: OntologyTraverseInputSchema): TraversalSchema {
  const moment = input.asOf ?? now();
  const startId = findStart(database, input);
  const root = hydrateEntity(database, startId, moment);
  if (!root) throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', `Start entity '${startId}' does not exist.`);
  const { reached, depths } = expand(database, startId, input.maxDepth, {
    direction: input.direction,
    predicates: input.predicates,
    moment,
    includeExpired: input.includeExpiredRelations && input.asOf === undefined,
    excludeKnowledgeEdges: root.domain !== 'knowledge-base',
  });
  const each = input.includeObservations ? input.observationLimitPerEntity : 0;
  const { total, observations } = recentObservations(database, reached, { moment, each, most: MOST_SHOWN });
  const applicable = input.includeKnowledge ? findApplicable(database, reached, moment) : [];
  const shown = [...depths].slice(0, MOST_SHOWN);
  const edges = relationRecords(
    database,
    shown.map(([row]) => row),
    moment,
  ).map((edge, at) => ({ ...edge, depth: shown[at]?.[1] }));

  const read = (nodeIds: readonly string[], knowledge: readonly Applicable[]): TraversalSchema => ({
    root,
    nodes: hydrateEntities(database, nodeIds, moment),
    edges,
    observations,
    applicableKnowledge: readKnowledge(database, knowledge, moment),
  });
  const coverage = {
    compacted: true,
    totalNodes: reached.length,
    totalEdges: depths.size,
    totalObservations: total,
    totalApplicableKnowledge: applicable.length,
  } as const;
  if (Math.max(reached.length, depths.size, total, applicable.length) <= MOST_SHOWN) {
    const whole = read(reached, applicable);
    if (fitsReply(whole)) return whole;
  }
  const isReached = new Set(reached);
  const beyond = applicable.filter(({ knowledgeId, targetId }) => targetId === startId || !isReached.has(knowledgeId));
  return compact({ coverage, ...read(nearest(database, reached, moment), beyond.slice(0, MOST_SHOWN)) });
}

function findStart(database: Database, { startEntityId, startAlias: alias }: OntologyTraverseInputSchema): string {
  const id = startEntityId ?? (alias && entityOfAlias(database, alias));
  if (id !== undefined) return id;
  const reason = `Could not resolve startAlias '${alias?.namespace}:${alias?.value}'.`;
  throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', reason);
}

/** Goes one step further from all things at a time. Gives these in the order met, and the steps to each relation. */
function expand(database: Database, startId: string, maxDepth: number, filter: AdjacencyFilter) {
  const reached = new Set([startId]);
  const depths = new Map<number, number>();
  let frontier = [startId];
  for (let depth = 1; depth <= maxDepth && frontier.length > 0; depth++) {
    const next: string[] = [];
    for (const [row, neighbour] of queryAdjacentRelations(database, frontier, filter)) {
      if (!depths.has(row)) depths.set(row, depth);
      if (reached.has(neighbour)) continue;
      reached.add(neighbour);
      next.push(neighbour);
    }
    frontier = next;
  }
  return { reached: [...reached], depths };
}

/** Those of the things that can be shown at all: the ones that are superseded go first, then the farthest. */
function nearest(database: Database, [startId = '', ...others]: readonly string[], moment: string): string[] {
  let surplus = others.length + 1 - MOST_SHOWN;
  if (surplus <= 0) return [startId, ...others];
  const superseded = new Set(
    database
      .all<{ id: string }>(
        `SELECT value AS id FROM json_each(?1) thing WHERE ${supersededAt('thing.value', '?2')}`,
        ...[JSON.stringify(others), moment],
      )
      .map(({ id }) => id),
  );
  const left = others.filter((id) => !(superseded.has(id) && surplus-- > 0));
  return [startId, ...left.slice(0, MOST_SHOWN - 1)];
}

function readKnowledge(database: Database, found: readonly Applicable[], moment: string) {
  const entities = hydrateEntities(
    database,
    found.map(({ knowledgeId }) => knowledgeId),
    moment,
  );
  return entities.map((knowledge, at) => {
    const { predicate = '', targetId = '' } = found[at] ?? {};
    return { knowledge, predicate, targetEntityId: targetId };
  });
}
