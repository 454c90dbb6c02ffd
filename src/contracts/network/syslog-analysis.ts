import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { SyslogCollectionSchema } from './syslog-collection.js';

/** Names an event, a candidate, a group, a rule or a source. */
export const IdentifierSchema = text(1, 160);
export const texts = z.record(z.string(), z.string());
export const ValueCategory = z.enum(['suspicious', 'valuable', 'behavior-change', 'context']);
export type ValueCategory = z.output<typeof ValueCategory>;
export const PatternDecisionKind = z.enum(['propose', 'extend', 'defer', 'ignore']);
export type PatternDecisionKind = z.output<typeof PatternDecisionKind>;

export const SyslogAnalyzeSchema = z.strictObject({ path: text(1, 500) });
export const SyslogReclassifySchema = z.strictObject({ runId: UuidSchema, expectedVersion: z.string() });
export type SyslogReclassifySchema = z.output<typeof SyslogReclassifySchema>;

export const ClassificationCounts = z.object({
  matched: z.number(),
  unmatched: z.number(),
  partial: z.number(),
  ambiguous: z.number(),
});

/** What the rules alone could make of the lines. */
export const ScriptMetrics = z.object({
  inputEvents: z.number(),
  scriptClassifiedEvents: z.number(),
  unresolvedEvents: z.number(),
  scriptCoverage: z.number().nullable(),
  modelCalls: z.literal(0),
});
export type ScriptMetrics = z.output<typeof ScriptMetrics>;

export const SyslogAnalysisReply = z.strictObject({
  runId: z.string(),
  summary: z.object({
    nonblankLines: z.number(),
    parsed: z.number(),
    invalid: z.number(),
    classifications: ClassificationCounts,
    eventTypes: z.record(z.string(), z.number()),
    candidateCount: z.number(),
    modelCalls: z.literal(0),
    scriptMetrics: ScriptMetrics,
  }),
  collection: SyslogCollectionSchema.optional(),
  /** For how long the run can be asked. */
  retention: z.string(),
  next: z.array(z.string()),
});
export type SyslogAnalysisReply = z.output<typeof SyslogAnalysisReply>;

export const analysisResponse = z.strictObject({
  runId: z.string(),
  previousRunId: z.string(),
  libraryVersion: z.string(),
  inputEvents: z.number(),
  unresolvedEvents: z.number(),
});
export type analysisResponse = z.output<typeof analysisResponse>;

/** How far the review of a run has come. */
export const CoverageSummary = z.object({
  policyVersion: z.string(),
  required: z.number(),
  missing: z.number(),
  /** Events that must be kept and were discarded. */
  retentionRequired: z.number(),
  pending: z.number(),
});
export type CoverageSummary = z.output<typeof CoverageSummary>;

export const SyslogInspectSchema = z.strictObject({
  runId: UuidSchema,
  view: z.enum(['candidates', 'events', 'catalog', 'coverage', 'groups']),
  candidateId: IdentifierSchema.optional(),
  eventType: text(0, 100).optional(),
  eventId: IdentifierSchema.optional(),
  cursor: UuidSchema.optional(),
});
export type SyslogInspectSchema = z.output<typeof SyslogInspectSchema>;

export const SyslogItemSchema = z.strictObject({
  id: IdentifierSchema,
  kind: z.enum(['candidate', 'event', 'pattern', 'group']),
  state: z.string(),
  count: z.number(),
  summary: z.string(),
  summaryComplete: z.boolean(),
  eventIds: z.array(z.string()),
  eventType: z.string().nullable(),
  attributes: texts,
});
export type SyslogItemSchema = z.output<typeof SyslogItemSchema>;

const pageEnd = { nextCursor: z.string().nullable(), complete: z.boolean() };

export const SyslogInspectReply = z.strictObject({
  runId: z.string(),
  total: z.number(),
  items: z.array(SyslogItemSchema),
  ...pageEnd,
});
export type SyslogInspectReply = z.output<typeof SyslogInspectReply>;

export const SyslogReviewSchema = z.strictObject({ runId: UuidSchema, cursor: UuidSchema.optional() });
export type SyslogReviewSchema = z.output<typeof SyslogReviewSchema>;

export const Representative = z.object({
  eventId: IdentifierSchema,
  message: z.string(),
  messageComplete: z.boolean(),
  attributes: texts,
  time: texts.optional(),
});
export type Representative = z.output<typeof Representative>;

/** The catalogue's rules that come nearest to a candidate. */
export const Related = z.object({
  searched: z.number(),
  eligible: z.number(),
  returned: z.number(),
  complete: z.boolean(),
  method: z.string(),
  patterns: z.array(
    z.object({
      id: IdentifierSchema,
      eventType: z.string(),
      description: z.string(),
      example: z.string(),
      fields: z.array(z.string()),
    }),
  ),
});
export type Related = z.output<typeof Related>;

const ReviewPacket = z.object({
  candidateId: IdentifierSchema,
  source: z.string(),
  classification: z.string(),
  count: z.number(),
  template: z.string(),
  /** Identifies the reviewed evidence: earlier decisions hold for the same one only. */
  basis: z.string(),
  timeBasis: z.string(),
  representatives: z.array(Representative),
  related: Related,
  detail: z.object({ operation: z.literal('syslog.inspect'), view: z.literal('events'), candidateId: z.string() }),
  priorDecision: z.object({ patternDecision: z.string(), reason: z.string(), receiptId: z.string() }).nullable(),
});
export type ReviewPacket = z.output<typeof ReviewPacket>;

export const SyslogReviewResponse = z.strictObject({
  runId: z.string(),
  libraryVersion: z.string(),
  total: z.number(),
  coverage: CoverageSummary,
  observedChangeCount: z.number(),
  observationsComplete: z.boolean(),
  observations: z.array(
    z.object({
      eventId: IdentifierSchema,
      previousEventId: IdentifierSchema,
      eventType: z.string(),
      source: z.string(),
      interface: z.string(),
      state: z.string(),
      time: texts,
    }),
  ),
  items: z.array(ReviewPacket),
  ...pageEnd,
  next: z.array(z.string()),
});
export type SyslogReviewResponse = z.output<typeof SyslogReviewResponse>;

const selectedEvent = z.strictObject({ eventId: IdentifierSchema, value: ValueCategory, reason: text(1, 300) });
const selectedDecision = z.strictObject({
  candidateId: IdentifierSchema,
  decision: PatternDecisionKind,
  reason: text(1, 300),
  proposedEventType: text(0, 100).optional(),
  proposal: text(0, 500).optional(),
});
export const SyslogSelectSchema = z.strictObject({
  runId: UuidSchema,
  evidence: z.array(selectedEvent).max(8),
  decisions: z.array(selectedDecision).max(8).default([]),
});
export type SyslogSelectSchema = z.output<typeof SyslogSelectSchema>;

export const SyslogSelectReply = z.strictObject({
  content: z.string(),
  suggestedPath: z.string(),
  retainedEvents: z.number(),
  unselectedEvents: z.number(),
  persisted: z.literal(false),
});
export type SyslogSelectReply = z.output<typeof SyslogSelectReply>;
