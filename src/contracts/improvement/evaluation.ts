import { z } from 'zod';
import { seenAgent } from '../agents/agent-changes.js';
import { DigestSchema, UuidSchema } from '../identifiers.js';
import { ModelTierSchema } from '../models/provider.js';

export const CaseId = z.enum(['state-change', 'preference-lifecycle', 'agent-creation', 'file-summary']);
export type CaseId = z.output<typeof CaseId>;

export const EvaluationPlanSchema = z.strictObject({
  ...seenAgent,
  caseIds: z.array(CaseId).min(1).max(3),
  tiers: z.array(ModelTierSchema).min(1).max(3),
  repetitions: z.int().min(1).max(3).default(1),
});
export type EvaluationPlanSchema = z.output<typeof EvaluationPlanSchema>;

/** The fingerprint is that of the plan which the user has seen and approved. */
export const EvaluationStartSchema = EvaluationPlanSchema.extend({
  expectedFingerprint: DigestSchema,
  providerUsageApproved: z.literal(true),
});
export type EvaluationStartSchema = z.output<typeof EvaluationStartSchema>;

export const EvaluationSelectSchema = z.strictObject({ id: UuidSchema });
export type EvaluationSelectSchema = z.output<typeof EvaluationSelectSchema>;

/** One case on one tier in one repetition. */
export const CaseOutcomeSchema = z.strictObject({
  caseId: CaseId,
  caseVersion: z.literal(1),
  tier: ModelTierSchema,
  attempt: z.number(),
  outcome: z.enum(['passed', 'failed', 'blocked', 'cancelled']),
  /** Where a failure lies. */
  cause: z.enum(['none', 'task-unmet-unclassified', 'product', 'test', 'setup', 'service', 'cancelled']),
  durationMs: z.number().min(0),
  toolErrors: z.int().min(0),
  executionIds: z.array(z.string()).max(10),
  checks: z.record(z.string(), z.boolean()),
  failureCode: z.string().nullable(),
  /** Null when unknown, like the count of tokens. */
  cost: z
    .strictObject({ amount: z.number().min(0), currency: z.literal('USD'), source: z.literal('pi-estimate') })
    .nullable(),
  tokens: z.int().min(0).nullable(),
});
export type CaseOutcomeSchema = z.output<typeof CaseOutcomeSchema>;
