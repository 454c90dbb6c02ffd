import { z } from 'zod';
import { text } from '../text.js';

/** What a running step is shown as; `id` is that of the tool call. */
export const ActivitySchema = z.strictObject({
  category: z.enum(['think', 'read', 'create', 'action']),
  status: z.enum(['running', 'succeeded', 'failed']),
  id: text(0, 200).optional(),
});
export type ActivitySchema = z.output<typeof ActivitySchema>;
