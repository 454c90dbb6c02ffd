import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';

/** A message of the conversation as people see it. */
export const ConversationMessageSchema = z.strictObject({
  id: UuidSchema,
  role: z.enum(['user', 'assistant']),
  text: z.string(),
  executionId: UuidSchema,
  /** Only messages of the assistant have a kind. "process": it went on to call tools; "partial": it was cut off. */
  kind: z.enum(['pending', 'process', 'partial', 'reply', 'unknown']).optional(),
  /** The one-line summary of a finished tool call. */
  activity: z.boolean().optional(),
  truncated: z.boolean().optional(),
  thinking: z.string().optional(),
  thinkingTruncated: z.boolean().optional(),
});
export type ConversationMessageSchema = z.output<typeof ConversationMessageSchema>;
