import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { OutputAttributionSchema } from './output-result.js';

const cursor = UuidSchema.optional().describe('The nextCursor of the page before. Everything else stays the same.');
const pageEnd = { nextCursor: z.string().nullable(), complete: z.boolean() };

export const OutputGroupsSchema = z.strictObject({ cursor });
export type OutputGroupsSchema = z.output<typeof OutputGroupsSchema>;

/** Stands for the files kept of agents that no longer exist. */
export const REMOVED_OUTPUT_GROUP = '__removed__';

export const OutputGroupsResultSchema = z.strictObject({
  /** `REMOVED_OUTPUT_GROUP` after the agents that exist, and null for files of no agent at the end. */
  agentIds: z.array(z.string().nullable()),
  ...pageEnd,
});
export type OutputGroupsResultSchema = z.output<typeof OutputGroupsResultSchema>;

export const OutputListSchema = z.strictObject({
  directory: text(0, 1_024).optional().describe('Relative to the output folder, which it is when absent or empty.'),
  flat: z
    .boolean()
    .optional()
    .describe(
      'All files at any depth, the latest first. An agent filter then finds every file that the agent has written to.',
    ),
  agentId: text(1, 80)
    .nullable()
    .optional()
    .describe('Only files that this agent has published and nobody has changed since; null for files of no agent.'),
  cursor,
});
export type OutputListSchema = z.output<typeof OutputListSchema>;

/** Who published it is told of files that are still as they were published. */
export const OutputEntrySchema = z.strictObject({
  path: z.string(),
  kind: z.enum(['file', 'directory']),
  bytes: z.number().nullable(),
  updatedAt: z.string().optional(),
  attribution: OutputAttributionSchema.nullable().optional(),
  revision: z.string().optional(),
});
export type OutputEntrySchema = z.output<typeof OutputEntrySchema>;

export const OutputListResultSchema = z.strictObject({
  directory: z.string(),
  entries: z.array(OutputEntrySchema),
  ...pageEnd,
});
export type OutputListResultSchema = z.output<typeof OutputListResultSchema>;
