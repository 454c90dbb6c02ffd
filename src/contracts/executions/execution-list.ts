import { z } from 'zod';
import { text } from '../text.js';

/** Without an agent, the executions of the whole workspace. */
export const ExecutionListSchema = z.strictObject({
  agentId: text(1, 100).optional(),
  offset: z.int().min(0).default(0),
});
export type ExecutionListSchema = z.output<typeof ExecutionListSchema>;
