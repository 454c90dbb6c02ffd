import { z } from 'zod';
import type { AgentRecordSchema } from './agent.js';

/** One page of the agents. */
export const AgentListSchema = z.strictObject({
  offset: z.int().min(0).default(0),
  limit: z.int().min(1).max(10).default(5),
});
export type AgentListSchema = z.output<typeof AgentListSchema>;

/** Ends every page of a list or a text: the offset of the next one, null after the last. */
export const pageEnd = { nextOffset: z.int().nullable(), complete: z.boolean() };

/** What lists show of an agent, and what every change of one answers. */
export const AgentSummarySchema = z.strictObject({
  id: z.string(),
  name: z.string(),
  ownership: z.enum(['system', 'user']),
  directory: z.string(),
  revision: z.int(),
});
export type AgentSummarySchema = z.output<typeof AgentSummarySchema>;

export const agentSummary = ({ id, name, ownership, directory, revision }: AgentRecordSchema): AgentSummarySchema => ({
  id,
  name,
  ownership,
  directory,
  revision,
});

export const AgentPageSchema = z.strictObject({ agents: z.array(AgentSummarySchema), ...pageEnd });
export type AgentPageSchema = z.output<typeof AgentPageSchema>;
