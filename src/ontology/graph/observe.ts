import type { OntologyObserveInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { ObservationReceiptSchema, ObservationRecordSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { canonicalJson, sha256 } from '../../kernel/json.js';
import { OntologyError } from '../ontology-error.js';
import { entityOfAlias, hydrateEntity, now } from './entities.js';
import { fitsReply, shorten, shortenEntity } from './fitting.js';
import { OBSERVATION, records } from './tables.js';
import { checkNoSecrets } from './text-checks.js';

/** Records an event once, however often it is reported. Call it within a transaction. */
export function observe(
  database: Database,
  given: OntologyObserveInputSchema,
  executionId: string | undefined,
): ObservationReceiptSchema {
  const provenance = executionId === undefined ? given.provenance : { ...given.provenance, executionId };
  const input = { ...given, provenance };
  checkNoSecrets(input);
  const time = now();
  const entityId = input.entityId ?? findTarget(database, input);
  const entity = hydrateEntity(database, entityId, time);
  if (!entity) throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', `Target entity '${entityId}' does not exist.`);

  const { eventType, severity, observedAt = time, summary, payload, sourceEventId } = input;
  const id =
    sourceEventId === undefined
      ? crypto.randomUUID()
      : sha256(JSON.stringify([entityId, eventType, provenance.source, sourceEventId]));
  const fresh = { id: `obs:${id}`, entityId, eventType, severity, observedAt, summary, payload, provenance };
  const [recorded] = records<ObservationRecordSchema>(
    database,
    `SELECT ${OBSERVATION} AS record FROM ontology_observations o WHERE o.id = ?`,
    fresh.id,
  );
  if (recorded) {
    if (!isSameEvent(recorded, input)) {
      const reason =
        'sourceEventId already identifies a different observation; use a new source event for a correction.';
      throw new OntologyError('ONTOLOGY_INVALID_INPUT', reason);
    }
    return fitted({ observation: recorded, entity });
  }
  database.run(
    'INSERT INTO ontology_observations VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
    ...[fresh.id, entityId, eventType, severity, observedAt, summary],
    ...[JSON.stringify(payload), JSON.stringify(provenance), time],
  );
  return fitted({ observation: fresh, entity });
}

function findTarget(database: Database, { alias }: OntologyObserveInputSchema): string {
  const id = alias && entityOfAlias(database, alias);
  if (id !== undefined) return id;
  const reason = `Could not resolve alias '${alias?.namespace}:${alias?.value}' to an entity.`;
  throw new OntologyError('ONTOLOGY_ENTITY_NOT_FOUND', reason);
}

/** Whether a repeated report says the same. It may leave out when, and another run may make it. */
const isSameEvent = (
  recorded: ObservationRecordSchema,
  { observedAt, severity, summary, payload, provenance }: OntologyObserveInputSchema,
): boolean =>
  (observedAt === undefined || Date.parse(observedAt) === Date.parse(recorded.observedAt)) &&
  severity === recorded.severity &&
  summary === recorded.summary &&
  canonicalJson(payload) === canonicalJson(recorded.payload) &&
  provenance.quote === recorded.provenance.quote;

/** Only the reply loses details, never what is recorded. */
function fitted(receipt: ObservationReceiptSchema): ObservationReceiptSchema {
  if (fitsReply(receipt)) return receipt;
  const entity = shortenEntity(receipt.entity, { summary: 120, aliases: 3, supersededBy: 3 });
  if (fitsReply({ ...receipt, entity })) return { ...receipt, entity };
  const { summary, provenance } = receipt.observation;
  const bare = { summary: shorten(summary, 200), payload: {}, provenance: { source: provenance.source } };
  return { entity, observation: { ...receipt.observation, ...bare } };
}
