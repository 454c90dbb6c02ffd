import { z } from 'zod';

/** What kind of feedback the observations can carry. */
export const FeedbackCapabilitySchema = z.strictObject({
  has_pass_fail: z.boolean(),
  has_partial_score: z.boolean(),
  has_per_claim: z.boolean(),
  has_per_test: z.boolean(),
  solver_may_propose: z.boolean(),
  judge_available: z.boolean(),
});
export type FeedbackCapabilitySchema = z.output<typeof FeedbackCapabilitySchema>;

/** The situation that an agent is in, by the feedback that there is. */
export const RegimeTagSchema = z.strictObject({
  has_pass_fail: z.boolean(),
  has_partial_score: z.boolean(),
  has_per_claim: z.boolean(),
  has_per_test: z.boolean(),
  has_solver_proposal: z.boolean(),
  has_drafts: z.boolean(),
  has_binary_verifier: z.boolean(),
  judge_available: z.boolean(),
  /** The share of successful observations; null when it cannot be told. */
  pass_rate: z.number().nullable(),
  patterns: z.array(z.string()),
});
export type RegimeTagSchema = z.output<typeof RegimeTagSchema>;

export const ArtifactModeSchema = z.enum(['ro', 'rw', 'append', 'none']);
export type ArtifactModeSchema = z.output<typeof ArtifactModeSchema>;

/** What is read, and what may be changed, in the order in which it happens. */
export const PlanSchema = z.strictObject({
  readers: z.array(z.string()),
  operators: z.array(z.string()),
  verifier: z.string(),
  artifact_scope: z.record(z.string(), ArtifactModeSchema),
  reason_trace: z.array(z.string()),
});
export type PlanSchema = z.output<typeof PlanSchema>;

export const MutationReportSchema = z.strictObject({
  operator_name: z.string(),
  count: z.int().default(0),
  details: z.record(z.string(), z.unknown()).default(() => ({})),
});
export type MutationReportSchema = z.output<typeof MutationReportSchema>;

export const VerdictSchema = z.strictObject({
  accept: z.boolean().default(true),
  rollback: z.boolean().default(false),
  reason: z.string().default(''),
});
export type VerdictSchema = z.output<typeof VerdictSchema>;
