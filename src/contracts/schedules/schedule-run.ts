import { z } from 'zod';

const instant = z.string();

/** What became of one occurrence of a schedule. Runs of earlier versions have fields of their own besides. */
export const ScheduleRunSchema = z.looseObject({
  id: z.string(),
  scheduleId: z.string(),
  agentId: z.string(),
  /** The occurrence that the run serves. Later ones that fell due before it could start are served with it. */
  scheduledFor: instant,
  startedAt: instant,
  endedAt: instant.nullable(),
  status: z.enum(['running', 'succeeded', 'failed', 'cancelled']),
  /** How far it is: "waiting" for its agent, "claimed", what its execution does, and how it ended. */
  stage: z.string(),
  executionId: z.string().nullable(),
  collectionId: z.string().nullable(),
  analysisRunId: z.string().nullable(),
  failure: z.string().nullable(),
  /** The run's record in the output folder. */
  outputPath: z.string(),
  /** Whether the run's record and the report beside it were written. */
  publication: z.enum(['pending', 'saved', 'failed']),
  progress: z.array(z.object({ at: instant, stage: z.string() })),
});
export type ScheduleRunSchema = z.output<typeof ScheduleRunSchema>;

export const ScheduleRunSummarySchema = ScheduleRunSchema.pick({
  id: true,
  status: true,
  stage: true,
  startedAt: true,
  endedAt: true,
  executionId: true,
  outputPath: true,
  publication: true,
  failure: true,
}).strict();
export type ScheduleRunSummarySchema = z.output<typeof ScheduleRunSummarySchema>;
