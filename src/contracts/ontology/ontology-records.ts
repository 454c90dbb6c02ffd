import { z } from 'zod';
import {
  AttributesSchema,
  OntologyAliasSchema,
  OntologyCandidatesInputSchema,
  OntologyProvenanceSchema,
  SeveritySchema,
} from './ontology-inputs.js';
import { EntityKindDefinitionSchema, OntologyDomainSchema, PredicateDefinitionSchema } from './ontology-vocabulary.js';

const ids = z.array(z.string());
const count = z.int().min(0);
const attributes = AttributesSchema.unwrap();

/** An entity with the name, attributes and aliases of now; `supersededBy` is that of the moment asked for. */
export const EntityRecordSchema = z.object({
  id: z.string(),
  kind: z.string(),
  domain: OntologyDomainSchema,
  name: z.string(),
  status: z.string(),
  summary: z.string().nullable(),
  attributes,
  aliases: z.array(OntologyAliasSchema),
  provenance: OntologyProvenanceSchema.nullable(),
  supersededBy: ids,
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type EntityRecordSchema = z.output<typeof EntityRecordSchema>;

export const RelationRecordSchema = z.object({
  id: z.string(),
  fromId: z.string(),
  predicate: z.string(),
  toId: z.string(),
  attributes,
  /** The relation is valid from the one moment on and until just before the other. */
  validFrom: z.string(),
  validTo: z.string().nullable(),
  /** Whether the relation is valid at the moment asked for. */
  active: z.boolean(),
  provenance: OntologyProvenanceSchema,
  /** How many steps away from the start a traversal has met it first. */
  depth: z.int().optional(),
});
export type RelationRecordSchema = z.output<typeof RelationRecordSchema>;

export const ObservationRecordSchema = z.object({
  id: z.string(),
  entityId: z.string(),
  eventType: z.string(),
  severity: SeveritySchema,
  observedAt: z.string(),
  summary: z.string(),
  payload: attributes,
  provenance: OntologyProvenanceSchema,
});
export type ObservationRecordSchema = z.output<typeof ObservationRecordSchema>;

const builtin = { builtin: z.boolean() };
const shortened = { description: z.string() }; // may have lost all of it to the size of the reply

export const DataCategorySchema = z.object({
  domain: OntologyDomainSchema,
  availableKinds: ids,
  entityCount: count,
  populatedKinds: z.array(z.object({ kind: z.string(), count, sampleNames: ids })),
  observedEvents: z.array(z.object({ eventType: z.string(), count, latestSeverity: SeveritySchema })),
  standardEventTypes: ids,
});
export type DataCategorySchema = z.output<typeof DataCategorySchema>;

export const SchemaDescriptionSchema = z.object({
  entityKinds: z.array(EntityKindDefinitionSchema.extend({ ...builtin, ...shortened })),
  predicates: z.array(PredicateDefinitionSchema.extend({ ...builtin, ...shortened })),
  dataCategories: z.array(DataCategorySchema),
});
export type SchemaDescriptionSchema = z.output<typeof SchemaDescriptionSchema>;

export const ResolutionSchema = z.object({
  resolved: z.boolean(),
  exactMatch: EntityRecordSchema.nullable(),
  matches: z.array(EntityRecordSchema),
});
export type ResolutionSchema = z.output<typeof ResolutionSchema>;

export const UpsertReceiptSchema = z.object({
  upsertedEntityIds: ids,
  upsertedRelationIds: ids,
  expiredRelationIds: ids,
});
export type UpsertReceiptSchema = z.output<typeof UpsertReceiptSchema>;

export const ObservationReceiptSchema = z.object({ observation: ObservationRecordSchema, entity: EntityRecordSchema });
export type ObservationReceiptSchema = z.output<typeof ObservationReceiptSchema>;

export const CandidatePageSchema = z.object({
  items: z.array(z.object({ id: z.string(), name: z.string(), summary: z.string().nullable().optional() })),
  offset: count,
  total: count,
  /** Continues the list when it is passed on as it is. */
  nextInput: OntologyCandidatesInputSchema.nullable(),
});
export type CandidatePageSchema = z.output<typeof CandidatePageSchema>;

export const TraversalSchema = z.object({
  nextCandidates: CandidatePageSchema.optional(),
  /** Says that something was left out for the size of the reply, and how much there was. */
  coverage: z
    .object({
      compacted: z.literal(true),
      totalNodes: count,
      totalEdges: count,
      totalObservations: count,
      totalApplicableKnowledge: count,
    })
    .optional(),
  root: EntityRecordSchema,
  nodes: z.array(EntityRecordSchema),
  edges: z.array(RelationRecordSchema),
  observations: z.array(ObservationRecordSchema),
  applicableKnowledge: z.array(
    z.object({ knowledge: EntityRecordSchema, predicate: z.string(), targetEntityId: z.string() }),
  ),
});
export type TraversalSchema = z.output<typeof TraversalSchema>;

export const SearchPageSchema = z.object({
  items: z.array(EntityRecordSchema),
  total: count,
  nextOffset: count.nullable(),
  complete: z.boolean(),
});
export type SearchPageSchema = z.output<typeof SearchPageSchema>;
