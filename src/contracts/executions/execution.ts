import { z } from 'zod';
import { distinctIds, UuidSchema } from '../identifiers.js';
import { MAX_PROMPT_CHARS } from '../limits.js';
import { ModelTierSchema } from '../models/provider.js';
import { text, trimmedText } from '../text.js';
import { ChatFilesSchema, ChatImagesSchema } from './attachments.js';

const id = trimmedText(1, 80);

/** Whom a message is for: the assistant, the creator of agents, or any other agent. */
export const ChatTargetSchema = z.strictObject({
  id,
  name: trimmedText(1, 80),
  kind: z.enum(['ask', 'create', 'agent']),
});
export type ChatTargetSchema = z.output<typeof ChatTargetSchema>;

export const ExecutionStartSchema = z.strictObject({
  target: ChatTargetSchema,
  images: ChatImagesSchema.optional(),
  files: ChatFilesSchema.optional(),
  /** When none is named, the agent's own accounts are used. */
  connectionIds: distinctIds(UuidSchema, 'Duplicate account').max(100).optional(),
  prompt: trimmedText(1, MAX_PROMPT_CHARS).optional(),
  /** A turn of the conversation, or a run of the agent's saved task. */
  intent: z.enum(['conversation', 'activation']).default('conversation'),
  /** The session that the caller means to continue; null when it knows of none. */
  expectedSessionId: UuidSchema.nullable().default(null),
  expectedSessionRevision: text(0, 64).optional(),
  /** Activations of one scope share a session. */
  activationScope: text(0, 100)
    .regex(/^(manual|schedule:[A-Za-z0-9-]+)$/, 'Invalid activation scope')
    .optional(),
  tier: ModelTierSchema.optional(),
});
export type ExecutionStartSchema = z.output<typeof ExecutionStartSchema>;

/** Without an id, the latest execution. */
export const ExecutionSelectSchema = z.strictObject({ executionId: id.optional() });
export type ExecutionSelectSchema = z.output<typeof ExecutionSelectSchema>;

export const ExecutionCancelSchema = z.strictObject({ executionId: id });
export type ExecutionCancelSchema = z.output<typeof ExecutionCancelSchema>;

export const ExecutionOutputSchema = z.strictObject({
  executionId: id,
  cursor: text(1, 80).optional(),
});
export type ExecutionOutputSchema = z.output<typeof ExecutionOutputSchema>;
