import type {
  OntologyEntityUpsertSchema,
  OntologyUpsertInputSchema,
} from '../../contracts/ontology/ontology-inputs.js';
import type { UpsertReceiptSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { OntologyError } from '../ontology-error.js';
import { entityOfAlias, now } from './entities.js';
import { dropLast, excessOf } from './fitting.js';
import { checkNoSecrets } from './text-checks.js';
import { upsertRelation } from './upsert-relation.js';
import { getKindDef } from './vocabulary.js';

/** Writes things and their relations. Call it within a transaction: all of it stays, or nothing. */
export function upsert(
  database: Database,
  given: OntologyUpsertInputSchema,
  executionId: string | undefined,
): UpsertReceiptSchema {
  const input = executionId === undefined ? given : signed(given, executionId);
  checkNoSecrets(input);
  const time = now();
  for (const entity of input.entities) upsertEntity(database, entity, time);
  const written = input.relations.map((relation) => upsertRelation(database, relation, time));
  const receipt = {
    upsertedEntityIds: input.entities.map(({ id }) => id),
    upsertedRelationIds: written.map(({ id }) => id),
    expiredRelationIds: written.flatMap(({ expired }) => expired),
  };
  const excess = dropLast(receipt.expiredRelationIds, excessOf(receipt), 0);
  dropLast(receipt.upsertedRelationIds, excess, 5);
  return receipt;
}

/** Whatever the agent says, it is its own run that writes. */
const signed = (
  { entities, relations }: OntologyUpsertInputSchema,
  executionId: string,
): OntologyUpsertInputSchema => ({
  entities: entities.map((entity) =>
    entity.provenance ? { ...entity, provenance: { ...entity.provenance, executionId } } : entity,
  ),
  relations: relations.map((relation) => ({ ...relation, provenance: { ...relation.provenance, executionId } })),
});

function upsertEntity(database: Database, entity: OntologyEntityUpsertSchema, time: string): void {
  const { id, kind, name, status, summary, attributes, aliases, provenance } = entity;
  const definition = getKindDef(database, kind);
  if (!definition) {
    const reason = `Unknown entity kind '${kind}'. Register custom kinds via ontology.schema first.`;
    throw new OntologyError('ONTOLOGY_SCHEMA_VIOLATION', reason);
  }
  const carried = new Map(Object.entries(attributes));
  const missing = definition.requiredAttributes.find((attribute) => (carried.get(attribute) ?? '') === '');
  if (missing !== undefined) {
    const reason = `Entity '${id}' of kind '${kind}' is missing required attribute '${missing}'.`;
    throw new OntologyError('ONTOLOGY_SCHEMA_VIOLATION', reason);
  }
  for (const alias of aliases) {
    const holder = entityOfAlias(database, alias);
    if (holder !== undefined && holder !== id) {
      const reason = `Alias '${alias.namespace}:${alias.value}' is already bound to entity '${holder}'.`;
      throw new OntologyError('ONTOLOGY_ALIAS_CONFLICT', reason);
    }
  }
  database.run(
    `INSERT INTO ontology_entities VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?8) ON CONFLICT (id) DO UPDATE
     SET kind = ?2, name = ?3, status = ?4, summary = coalesce(?5, summary), attributes_json = ?6,
       provenance_json = coalesce(?7, provenance_json), updated_at = ?8`,
    ...[id, kind, name, status, summary ?? null, JSON.stringify(attributes)],
    ...[provenance ? JSON.stringify(provenance) : null, time],
  );
  for (const { namespace, value } of aliases) {
    database.run('INSERT INTO ontology_aliases VALUES (?, ?, ?) ON CONFLICT DO NOTHING', namespace, value, id);
  }
}
