import { z } from 'zod';
import { text, trimmedText } from '../text.js';
import {
  EntityKindDefinitionSchema,
  KindIdSchema,
  OntologyDomainSchema,
  PredicateDefinitionSchema,
  PredicateIdSchema,
} from './ontology-vocabulary.js';

// Models write most of these records and like to add fields of their own. Except for a candidates request, such
// fields are dropped, not refused.

const time = z.iso.datetime();

export const IdentifierSchema = trimmedText(1, 128).regex(
  /^[A-Za-z0-9_.:/-]+$/,
  "Identifiers may contain only letters, digits, '_', '.', ':', '/', and '-'.",
);

/** The name of an entity in another system. */
export const OntologyAliasSchema = z.object({
  namespace: trimmedText(1, 64).regex(
    /^[a-z0-9_.-]+$/,
    'Alias namespace must be lowercase alphanumeric/underscore/dot/dash.',
  ),
  value: trimmedText(1, 256),
});
export type OntologyAliasSchema = z.output<typeof OntologyAliasSchema>;

export const OntologyProvenanceSchema = z.object({
  source: trimmedText(1, 128),
  quote: trimmedText(1, 1_000).optional(),
  executionId: trimmedText(1, 128).optional(),
});
export type OntologyProvenanceSchema = z.output<typeof OntologyProvenanceSchema>;

export const AttributesSchema = z
  .record(z.string(), z.union([z.string(), z.number(), z.boolean(), z.null(), z.array(z.string())]))
  .default({});
export type AttributesSchema = z.output<typeof AttributesSchema>;

export const SeveritySchema = z.enum(['info', 'warn', 'critical']);
export type SeveritySchema = z.output<typeof SeveritySchema>;

export const OntologySchemaInputSchema = z.discriminatedUnion('action', [
  z.object({ action: z.literal('inspect'), domain: OntologyDomainSchema.optional() }),
  z.object({
    action: z.literal('register'),
    entityKinds: z.array(EntityKindDefinitionSchema).max(16).default([]),
    predicates: z.array(PredicateDefinitionSchema).max(16).default([]),
  }),
]);
export type OntologySchemaInputSchema = z.output<typeof OntologySchemaInputSchema>;

export const OntologyResolveInputSchema = z
  .object({
    id: IdentifierSchema.optional(),
    alias: OntologyAliasSchema.optional(),
    query: trimmedText(1, 256).optional(),
  })
  .refine(({ id, alias, query }) => id ?? alias ?? query, 'Provide at least one of id, alias, or query.');
export type OntologyResolveInputSchema = z.output<typeof OntologyResolveInputSchema>;

export const OntologyEntityUpsertSchema = z.object({
  id: IdentifierSchema,
  kind: KindIdSchema,
  name: trimmedText(1, 256),
  status: trimmedText(1, 64).default('active'),
  summary: trimmedText(0, 2_000).optional(),
  attributes: AttributesSchema,
  aliases: z.array(OntologyAliasSchema).max(32).default([]),
  provenance: OntologyProvenanceSchema.optional(),
});
export type OntologyEntityUpsertSchema = z.output<typeof OntologyEntityUpsertSchema>;

export const OntologyRelationUpsertSchema = z.object({
  fromId: IdentifierSchema,
  predicate: PredicateIdSchema,
  toId: IdentifierSchema,
  attributes: AttributesSchema,
  validFrom: time
    .optional()
    .describe('Source-supported effective time, not import time. Required when timeBasis is source.'),
  timeBasis: z
    .enum(['source', 'recorded', 'unknown'])
    .optional()
    .describe(
      'source: validFrom is supported by evidence; recorded: only known from import onward; unknown: effective date is unknown and historical validity is not asserted. Omission preserves legacy recorded-time behavior.',
    ),
  validTo: time.nullable().optional(),
  replaceActiveSamePredicate: z.boolean().default(false),
  provenance: OntologyProvenanceSchema,
});
export type OntologyRelationUpsertSchema = z.output<typeof OntologyRelationUpsertSchema>;

export const OntologyUpsertInputSchema = z
  .object({
    entities: z.array(OntologyEntityUpsertSchema).max(50).default([]),
    relations: z.array(OntologyRelationUpsertSchema).max(100).default([]),
  })
  .refine(
    ({ entities, relations }) => entities.length + relations.length > 0,
    'Upsert requires at least one entity or relation.',
  );
export type OntologyUpsertInputSchema = z.output<typeof OntologyUpsertInputSchema>;

export const OntologyObserveInputSchema = z
  .object({
    entityId: IdentifierSchema.optional(),
    alias: OntologyAliasSchema.optional(),
    sourceEventId: trimmedText(1, 256)
      .optional()
      .describe(
        'Stable source event identity for retry-safe ingestion. Reuse only for the same immutable observation; corrected facts require a distinct event ID.',
      ),
    eventType: trimmedText(1, 64).regex(/^[a-z0-9_.:-]+$/),
    severity: SeveritySchema.default('info'),
    observedAt: time.optional(),
    summary: trimmedText(1, 1_000),
    payload: AttributesSchema,
    provenance: OntologyProvenanceSchema,
  })
  .refine(({ entityId, alias }) => entityId ?? alias, 'Provide either entityId or alias for observation target.');
export type OntologyObserveInputSchema = z.output<typeof OntologyObserveInputSchema>;

export const OntologyTraverseInputSchema = z
  .object({
    startEntityId: IdentifierSchema.optional(),
    startAlias: OntologyAliasSchema.optional(),
    direction: z.enum(['outbound', 'inbound', 'both']).default('both'),
    predicates: z.array(PredicateIdSchema).max(32).optional(),
    maxDepth: z.int().min(1).max(5).default(3),
    asOf: time.optional(),
    includeExpiredRelations: z.boolean().default(false),
    includeObservations: z.boolean().default(true),
    observationLimitPerEntity: z.int().min(1).max(20).default(5),
    includeKnowledge: z.boolean().default(true),
  })
  .refine(
    ({ startEntityId, startAlias }) => startEntityId ?? startAlias,
    'Provide either startEntityId or startAlias.',
  );
export type OntologyTraverseInputSchema = z.output<typeof OntologyTraverseInputSchema>;

export const OntologySearchInputSchema = z.object({
  query: trimmedText(0, 256).optional(),
  kinds: z.array(KindIdSchema).max(16).optional(),
  domain: OntologyDomainSchema.optional(),
  namespace: trimmedText(1, 64).optional(),
  severity: SeveritySchema.optional(),
  includeSupersededKnowledge: z.boolean().default(false),
  limit: z.int().min(1).max(50).default(20),
  offset: z.int().min(0).default(0),
});
export type OntologySearchInputSchema = z.output<typeof OntologySearchInputSchema>;

export const OntologyCandidatesInputSchema = z.strictObject({
  request: text(1, 512),
  /** The revision of the ranked catalogue, a full stop and the offset of the next page. */
  cursor: z
    .string()
    .regex(/^[0-9a-f]{16}\.(0|[1-9]\d{0,15})$/, { abort: true })
    .refine((cursor) => Number.isSafeInteger(Number(cursor.slice(17))), 'Cursor offset must be a safe integer')
    .optional(),
});
export type OntologyCandidatesInputSchema = z.output<typeof OntologyCandidatesInputSchema>;
