import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { CacheSettingsSchema } from '../models/cache.js';
import { ModelProfileSchema, ModelTierSchema } from '../models/provider.js';
import { ChatTargetSchema } from './execution.js';

/** An agent passes the conversation on to a specialist. */
export const HandoffSchema = z.strictObject({
  target: z.strictObject({ id: z.string(), name: z.string(), kind: z.enum(['create', 'agent']) }),
  prompt: z.string(),
  /** The execution that goes on with the conversation, once there is one. */
  executionId: z.string().optional(),
});
export type HandoffSchema = z.output<typeof HandoffSchema>;

/** What everybody sees of an execution, while it runs and afterwards. */
export const ExecutionOutcomeSchema = z.strictObject({
  id: z.string(),
  target: ChatTargetSchema,
  status: z.enum(['running', 'succeeded', 'failed', 'cancelled']),
  /** The model profile with which the execution runs, fixed at its start. */
  effective: ModelProfileSchema.extend({ tier: ModelTierSchema, cache: CacheSettingsSchema.optional() }),
  startedAt: z.string(),
  endedAt: z.string().nullable(),
  durationMs: z.number().nullable(),
  progress: z.string(),
  /** The beginning of the answer, at most 2,000 bytes as JSON text. */
  outputPreview: z.string(),
  outputBytes: z.number(),
  /** Whether the preview holds the whole answer and nothing of it was dropped. */
  outputComplete: z.boolean(),
  failure: z.strictObject({ code: z.string(), message: z.string() }).nullable(),
  handoff: HandoffSchema.optional(),
  workspaceDirectory: z.string().optional(),
  outputDirectory: z.string().optional(),
  /** The accounts that the execution really uses, and those that the request named. */
  selectedConnectionIds: z.array(UuidSchema).max(100).optional(),
  explicitConnectionIds: z.array(UuidSchema).max(100).optional(),
  sessionId: z.string().optional(),
  agentRevision: z.number().optional(),
  agentDirectory: z.string().optional(),
  new: z.boolean().optional(),
  intent: z.enum(['activation', 'conversation']).optional(),
  /** Absent when the execution keeps no evidence. */
  evidencePersistence: z.enum(['pending', 'saved', 'failed']).optional(),
});
export type ExecutionOutcomeSchema = z.output<typeof ExecutionOutcomeSchema>;
