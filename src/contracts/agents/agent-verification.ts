import { z } from 'zod';
import { text } from '../text.js';
import { AgentSelectSchema } from './agent-changes.js';
import { ConnectionWarningSchema } from './agent-state.js';

/** What the user's task needs. It comes from the task, not from the saved agent, which may be wrong. */
export const AgentVerifySchema = AgentSelectSchema.extend({
  expectedConnectors: z
    .array(text(1, 100))
    .max(20)
    .default([])
    .describe("Connector IDs that the user's task needs, taken from the task and not from the saved list."),
  expectedInputs: z
    .array(text(1, 1_000))
    .max(30)
    .describe('Exact input paths that the task needs; [] only when it needs no selected input.'),
  requiresOutput: z
    .boolean()
    .default(false)
    .describe('The saved Run task produces a file or report and needs delivery rules.'),
});
export type AgentVerifySchema = z.output<typeof AgentVerifySchema>;

/** The message is the same whether the check passed or not: it says what the check proves, or what to do. */
export const AgentCheckSchema = z.strictObject({ field: z.string(), passed: z.boolean(), message: z.string() });
export type AgentCheckSchema = z.output<typeof AgentCheckSchema>;

export const AgentVerificationSchema = z.strictObject({
  agentId: z.string(),
  revision: z.int(),
  configurationPassed: z.boolean(),
  ready: z.boolean(),
  canActivate: z.boolean(),
  trial: z.literal('not-verified'),
  connectionWarnings: z.array(ConnectionWarningSchema),
  checks: z.array(AgentCheckSchema),
});
export type AgentVerificationSchema = z.output<typeof AgentVerificationSchema>;
