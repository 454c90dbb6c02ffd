import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { ModelTierSchema } from '../models/provider.js';
import { text } from '../text.js';

/** Something that an agent will miss when it runs, and that the user can repair. */
export const ResourceIssueSchema = z.strictObject({
  /** Unique within one report. */
  id: z.string(),
  kind: z.enum(['connection', 'inputs', 'resources']),
  resource: z.string(),
  message: z.string(),
  affectsSelectedAccount: z.literal(true).optional(),
  connectionId: z.string().optional(),
});
export type ResourceIssueSchema = z.output<typeof ResourceIssueSchema>;

export const ConnectionWarningSchema = z.strictObject({
  code: z.enum(['CONNECTOR_UNAVAILABLE', 'CONNECTION_LOGIN_REQUIRED', 'CONNECTION_ACCESS_REQUIRED']),
  field: z.string(),
  message: z.string(),
});
export type ConnectionWarningSchema = z.output<typeof ConnectionWarningSchema>;

export const AgentStateInputSchema = z.strictObject({ agentId: text(1, 80) });
export type AgentStateInputSchema = z.output<typeof AgentStateInputSchema>;

export const NewSessionInputSchema = z.strictObject({
  agentId: text(1, 100),
  recovery: z.strictObject({ reason: z.literal('history-restore-failed'), detail: text(0, 500) }).optional(),
});
export type NewSessionInputSchema = z.output<typeof NewSessionInputSchema>;

/** Whether an agent can run now, and what stands in its way. */
export const AgentStateSchema = z.strictObject({
  agentId: z.string(),
  revision: z.int(),
  sessionId: z.string().nullable(),
  activeExecutionId: z.string().nullable(),
  preparing: z.boolean(),
  deleting: z.boolean(),
  ready: z.boolean(),
  canActivate: z.boolean(),
  tier: ModelTierSchema,
  blockers: z.array(z.strictObject({ code: z.string(), field: z.string(), message: z.string() })),
  modelKnown: z.boolean().nullable(),
  enabledConnectors: z.array(z.string()),
  allowedConnectionIds: z.array(z.string()),
  resourceIssues: z.array(ResourceIssueSchema),
  inputWarnings: z.array(z.strictObject({ field: z.string(), message: z.string() })),
  connectionWarnings: z.array(ConnectionWarningSchema),
});
export type AgentStateSchema = z.output<typeof AgentStateSchema>;

export const AgentSessionSchema = z.strictObject({ agentId: z.string(), sessionId: UuidSchema.nullable() });
export type AgentSessionSchema = z.output<typeof AgentSessionSchema>;

export const NewSessionSchema = z.strictObject({ agentId: z.string(), sessionId: z.string() });
export type NewSessionSchema = z.output<typeof NewSessionSchema>;
