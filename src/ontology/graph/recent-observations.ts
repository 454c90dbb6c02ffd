import type { ObservationRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { OBSERVATION, records } from './tables.js';

interface Recent {
  readonly moment: string;
  /** So many of each thing, the newest. */
  readonly each: number;
  /** So many are read; the total counts the others too. */
  readonly most: number;
}

/**
 * The latest observations of these things until a moment, the newest first. The index orders them by their text, which is
 * right to the second: so it finds the second in which the oldest one wanted lies, and the moments decide within it.
 */
export function recentObservations(
  database: Database,
  entityIds: readonly string[],
  { moment, each, most }: Recent,
): { total: number; observations: ObservationRecordSchema[] } {
  const found = database.all<{ total: number; row: number }>(
    `WITH recent AS (
       SELECT o.rowid AS row, thing.key AS at, julianday(o.observed_at) AS instant,
         row_number() OVER (PARTITION BY thing.key ORDER BY julianday(o.observed_at) DESC, o.id) AS place
       FROM json_each(?1) thing JOIN ontology_observations o ON o.entity_id = thing.value
         AND o.observed_at >= coalesce((
           SELECT substr(oldest.observed_at, 1, 19) FROM ontology_observations oldest
           WHERE oldest.entity_id = thing.value AND oldest.observed_at < substr(?2, 1, 19) || '~'
             AND julianday(oldest.observed_at) <= julianday(?2)
           ORDER BY oldest.observed_at DESC LIMIT 1 OFFSET ?3 - 1), '')
         AND o.observed_at < substr(?2, 1, 19) || '~'
       WHERE julianday(o.observed_at) <= julianday(?2))
     SELECT row, count(*) OVER () AS total FROM recent WHERE place <= ?3 ORDER BY instant DESC, at, place LIMIT ?4`,
    ...[JSON.stringify(entityIds), moment, each, most],
  );
  return {
    total: found[0]?.total ?? 0,
    observations: records(
      database,
      `SELECT ${OBSERVATION} AS record FROM json_each(?) wanted JOIN ontology_observations o ON o.rowid = wanted.value
       ORDER BY wanted.key`,
      JSON.stringify(found.map(({ row }) => row)),
    ),
  };
}
