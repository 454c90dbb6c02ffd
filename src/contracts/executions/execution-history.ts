import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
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

export const AuditReceiptSchema = z.strictObject({ auditId: UuidSchema, path: z.string() });
export type AuditReceiptSchema = z.output<typeof AuditReceiptSchema>;

/** One page of a section. The digest is that of the whole section. */
export const ExecutionSectionSchema = z.strictObject({
  executionId: z.string(),
  section: z.enum(['record', 'snapshot', 'pricing', 'diagnostics', 'trace', 'conversation']),
  sha256: z.string(),
  content: z.string(),
  nextOffset: z.number().nullable(),
  complete: z.boolean(),
  totalBytes: z.number(),
});
export type ExecutionSectionSchema = z.output<typeof ExecutionSectionSchema>;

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
