import { z } from 'zod';

export const LightweightScoreboardDimensionSchema = z.strictObject({
  score: z.number(),
  maxScore: z.number(),
  /** "unknown" where the evidence says nothing of it. */
  status: z.enum(['measured', 'unknown']).optional(),
  notes: z.array(z.string()),
});
export type LightweightScoreboardDimensionSchema = z.output<typeof LightweightScoreboardDimensionSchema>;

const dimension = LightweightScoreboardDimensionSchema;

/** How an agent looks by its texts and its past runs. No run of a new version goes into it. */
export const LightweightScoreboardReportSchema = z.strictObject({
  totalScore: z.number().min(0).max(100),
  grade: z.enum(['elite', 'healthy', 'bloated', 'critical', 'unverified']),
  dimensions: z.strictObject({
    taskSuccessAndAccuracy: dimension,
    turnEconomy: dimension,
    tokenAndContextEfficiency: dimension,
    toolCallPrecisionAndBatching: dimension,
    instructionAndSkillHygiene: dimension,
  }),
});
export type LightweightScoreboardReportSchema = z.output<typeof LightweightScoreboardReportSchema>;
