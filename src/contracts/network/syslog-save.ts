import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';
import {
  CoverageSummary,
  IdentifierSchema,
  PatternDecisionKind,
  SyslogAnalysisReply,
  ValueCategory,
} from './syslog-analysis.js';
import { SyslogCollectionSchema } from './syslog-collection.js';

const judgment = {
  retentionDecision: z.enum(['keep', 'discard', 'pending']),
  value: ValueCategory.optional(),
  reason: trimmedText(1, 240),
};

export const PatternDecision = z.strictObject({
  candidateId: IdentifierSchema,
  patternDecision: PatternDecisionKind,
  reason: trimmedText(1, 240),
  comparedPatternIds: z.array(IdentifierSchema).max(8),
  proposedEventType: text(0, 100).optional(),
  proposal: text(0, 400).optional(),
});
export type PatternDecision = z.output<typeof PatternDecision>;

/** A repeated save is known by the JSON text of this record, so the order of the fields stays. */
export const SyslogSaveSchema = z.strictObject({
  runId: UuidSchema,
  finalize: z.boolean().default(true),
  evidence: z.array(z.strictObject({ eventId: IdentifierSchema, ...judgment })).max(24),
  groups: z
    .array(z.strictObject({ groupId: IdentifierSchema, ...judgment }))
    .max(8)
    .default([]),
  decisions: z.array(PatternDecision).max(8),
});
export type SyslogSaveSchema = z.output<typeof SyslogSaveSchema>;

export const SyslogSaveResponse = z.strictObject({
  path: z.string(),
  sha256: z.string(),
  retainedEvents: z.number(),
  structuredEventCount: z.number(),
  unselectedEvents: z.number(),
  decisionCount: z.number(),
  status: z.enum(['draft', 'needs-review', 'complete']),
  coverage: CoverageSummary,
  persisted: z.literal(true),
  automaticPatternActivation: z.literal(false),
});
export type SyslogSaveResponse = z.output<typeof SyslogSaveResponse>;

/** Answers a collection that brought what a completed review already covers. */
export const SyslogReuseReply = z.strictObject({
  status: z.literal('reused'),
  collection: SyslogCollectionSchema,
  canonicalSourceId: z.string(),
  saved: SyslogSaveResponse,
  retention: z.string(),
  next: z.array(z.string()),
});
export type SyslogReuseReply = z.output<typeof SyslogReuseReply>;

export const syslogCollectResponse = z.union([
  SyslogAnalysisReply.extend({ collection: SyslogCollectionSchema }),
  SyslogReuseReply,
]);
