import { z } from 'zod';
import { ExecutionOutcomeSchema } from './execution-outcome.js';

export const executionState = ExecutionOutcomeSchema.shape.status;
export type executionState = z.output<typeof executionState>;

export const ExecutionPageSchema = z.strictObject({
  executions: z.array(
    z.strictObject({
      id: z.string(),
      agentId: z.string(),
      status: executionState,
      startedAt: z.string(),
      endedAt: z.string().nullable(),
      sessionId: z.string().nullable(),
    }),
  ),
  nextOffset: z.number().nullable(),
  complete: z.boolean(),
  /** Folders of executions that hold no finished record. */
  incomplete: z.number(),
});
export type ExecutionPageSchema = z.output<typeof ExecutionPageSchema>;

/** One page of the answer. */
export const ExecutionTextSchema = z.strictObject({
  executionId: z.string(),
  status: executionState,
  text: z.string(),
  nextCursor: z.string().nullable(),
  /** All that was kept has been read. */
  complete: z.boolean(),
  /** Some of what was generated was not kept. */
  truncated: z.boolean(),
  totalBytes: z.number(),
});
export type ExecutionTextSchema = z.output<typeof ExecutionTextSchema>;
