import type { DataCategorySchema } from '../../contracts/ontology/ontology-records.js';
import { CORE_EVENT_CATALOG, OntologyDomainSchema } from '../../contracts/ontology/ontology-vocabulary.js';
import type { Database } from '../../kernel/database/database.js';
import { listKinds } from './vocabulary.js';

/** What each domain can hold, and what it holds. One without either is left out. */
export const dataCategories = (database: Database, only?: OntologyDomainSchema): DataCategorySchema[] =>
  (only ? [only] : OntologyDomainSchema.options)
    .map((domain) => categoryOf(database, domain))
    .filter(({ availableKinds, entityCount }) => availableKinds.length > 0 || entityCount > 0);

function categoryOf(database: Database, domain: OntologyDomainSchema): DataCategorySchema {
  const populated = database.all<{ kind: string; count: number }>(
    `SELECT kind, count(*) AS count FROM ontology_entities
     WHERE kind IN (SELECT kind FROM ontology_kinds WHERE domain = ?) GROUP BY kind ORDER BY count DESC, kind`,
    domain,
  );
  return {
    domain,
    availableKinds: listKinds(database, domain).map(({ kind }) => kind),
    entityCount: populated.reduce((sum, { count }) => sum + count, 0),
    populatedKinds: populated.map(({ kind, count }) => ({ kind, count, sampleNames: latestNames(database, kind) })),
    // Of a group, the engine takes the other columns from the row with the maximum.
    observedEvents: database
      .all<DataCategorySchema['observedEvents'][number]>(
        `SELECT event_type AS eventType, count(*) AS count, severity AS latestSeverity, max(julianday(observed_at))
         FROM ontology_observations o JOIN ontology_entities e ON e.id = o.entity_id
         WHERE e.kind IN (SELECT kind FROM ontology_kinds WHERE domain = ?)
         GROUP BY event_type ORDER BY count DESC, event_type`,
        domain,
      )
      .map(({ eventType, count, latestSeverity }) => ({ eventType, count, latestSeverity })),
    standardEventTypes: [...CORE_EVENT_CATALOG[domain]],
  };
}

const latestNames = (database: Database, kind: string): string[] =>
  database
    .all<{ name: string }>(
      'SELECT name FROM ontology_entities WHERE kind = ? ORDER BY updated_at DESC, id LIMIT 3',
      kind,
    )
    .map(({ name }) => name);
