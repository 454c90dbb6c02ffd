import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';
import {
  FeedbackCapabilitySchema,
  MutationReportSchema,
  PlanSchema,
  RegimeTagSchema,
  VerdictSchema,
} from './diagnosis.js';
import { ImprovementSummarySchema } from './improvement.js';
import { EvolveObservationSchema } from './observation.js';
import { LightweightScoreboardReportSchema } from './scoreboard.js';

/** Asks the model of the "high" profile for a better version of an agent. */
export const ImprovementEvolveSchema = z.strictObject({
  agentId: text(1, 80),
  expectedRevision: z.int().min(1).optional(),
  /** The run that the user looks at. Without any run and any observation, the newest ones are taken. */
  executionId: UuidSchema.optional(),
  /** What the user wants, in words. */
  request: trimmedText(1, 2_000).optional(),
  observations: z.array(EvolveObservationSchema).max(50).optional(),
  executionIds: z.array(UuidSchema).max(25).optional(),
  /** Where the caller knows better than the observations tell. */
  capability: FeedbackCapabilitySchema.partial().optional(),
  /** Advice only: nothing is prepared. */
  reviewOnly: z.boolean().default(false),
  /** The agent works with the new version at once. */
  autoApply: z.boolean().default(false),
  strictParity: z.boolean().default(false),
  maxSkills: z.int().min(1).max(30).default(8),
  promptMaxChars: z.int().min(500).max(30_000).default(8_000),
  reason: trimmedText(1, 1_200).optional(),
});
export type ImprovementEvolveSchema = z.output<typeof ImprovementEvolveSchema>;

export const ImprovementEvolvedSchema = z.strictObject({
  agentId: z.string(),
  /** Whether a change was prepared. */
  mutated: z.boolean(),
  summary: z.string(),
  regime: RegimeTagSchema,
  plan: PlanSchema,
  /** What was read out of the observations, by the name of its reader. */
  signals: z.record(z.string(), z.unknown()),
  reports: z.array(MutationReportSchema),
  verdict: VerdictSchema,
  scoreboardBefore: LightweightScoreboardReportSchema,
  scoreboardAfter: LightweightScoreboardReportSchema,
  changedResources: z.array(z.string()),
  improvement: ImprovementSummarySchema.nullable(),
  applied: ImprovementSummarySchema.nullable(),
});
export type ImprovementEvolvedSchema = z.output<typeof ImprovementEvolvedSchema>;
