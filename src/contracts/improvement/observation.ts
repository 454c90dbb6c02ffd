import { z } from 'zod';

/** What a tool, a model or a judge has said in its own form. */
const anything = z.record(z.string(), z.unknown());

export const EvolveTaskSchema = z.strictObject({
  id: z.string(),
  input: z.string().default(''),
  metadata: anything.default(() => ({})),
});
export type EvolveTaskSchema = z.output<typeof EvolveTaskSchema>;

export const EvolveTrajectorySchema = z.strictObject({
  task_id: z.string(),
  output: z.string().default(''),
  steps: z.array(anything).default(() => []),
  conversation: z.array(anything).default(() => []),
  /** A skill that the agent itself has proposed after the task. */
  _skill_proposal: z.string().optional(),
});
export type EvolveTrajectorySchema = z.output<typeof EvolveTrajectorySchema>;

export const EvolveFeedbackSchema = z.strictObject({
  success: z.boolean().default(false),
  score: z.number().default(0),
  detail: z.string().default(''),
  /** "per_claim" may hold a list of grades, one for each claim of the task. */
  raw: anything.default(() => ({})),
});
export type EvolveFeedbackSchema = z.output<typeof EvolveFeedbackSchema>;

/** One piece of evidence of how an agent works: its task, what it did, and how well that went. */
export const EvolveObservationSchema = z.strictObject({
  task: EvolveTaskSchema,
  trajectory: EvolveTrajectorySchema,
  feedback: EvolveFeedbackSchema,
});
export type EvolveObservationSchema = z.output<typeof EvolveObservationSchema>;
