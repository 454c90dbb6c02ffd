import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';

/** What the user adds while the agent works: for its next step, or for afterwards. */
export const ExecutionMessageSchema = z.strictObject({
  executionId: text(1, 80),
  /** Chosen by the sender. The same message sent again is not queued twice. */
  messageId: UuidSchema,
  mode: z.enum(['steer', 'followUp']),
  text: trimmedText(1, 2_000).regex(/^[^/]/, 'Send plain text; Pi slash commands are not supported here.'),
});
export type ExecutionMessageSchema = z.output<typeof ExecutionMessageSchema>;

export const MessageReceiptSchema = z.strictObject({
  executionId: z.string(),
  messageId: UuidSchema,
  mode: ExecutionMessageSchema.shape.mode,
  /** The last three are final. */
  status: z.enum(['pending', 'queued', 'delivered', 'rejected', 'cancelled']),
});
export type MessageReceiptSchema = z.output<typeof MessageReceiptSchema>;
