import { z } from 'zod';
import { ConnectionBindingsSchema } from '../connections/connection-bindings.js';
import { ConnectionConsentSchema } from '../connections/consent.js';
import { UuidSchema } from '../identifiers.js';
import { text } from '../text.js';
import { AgentConfigurationSchema, EnabledConnectorsSchema } from './agent-configuration.js';
import { ASSISTANT_ID } from './assistant.js';

/** User agents have a UUID, system agents a name. */
export const AgentIdSchema = z.string().regex(/^[A-Za-z0-9-]{1,80}$/, 'Invalid agent id');
export type AgentIdSchema = z.output<typeof AgentIdSchema>;

/** The agents that come with the application. */
export const SYSTEM_AGENT_IDS = [
  ASSISTANT_ID,
  'create-agent',
  'network-query',
  'daily-manager',
  'knowledge-curator',
  'knowledge-navigator',
] as const;

/** What an agent record gets that was written before agents chose their connectors. */
export const LEGACY_ENABLED_CONNECTORS: readonly string[] = [];

const commit = z.string().regex(/^[0-9a-f]{40}$/, 'Invalid commit');

/** All that is kept of an agent. Readers page through its JSON text, so the order of the fields is seen. */
export const AgentRecordSchema = AgentConfigurationSchema.extend({
  groupId: UuidSchema.nullable().optional(),
  favorite: z.boolean().optional(),
  archived: z.boolean().optional(),
  harnessCommit: commit.optional(),
  activeImprovementId: UuidSchema.nullable().optional(),
  harnessResources: z.record(z.string(), z.string()).optional(),
  improvementHistory: z
    .array(
      z.strictObject({
        id: UuidSchema,
        action: z.enum(['apply', 'rollback', 'restore']),
        commit: commit.optional(),
        at: z.string(),
        revision: z.int().min(1),
      }),
    )
    .optional(),
  enabledConnectors: EnabledConnectorsSchema.default(() => [...LEGACY_ENABLED_CONNECTORS]).describe(
    'Saved enabled connector IDs. Legacy records without the field retain the previously bundled connector eligibility.',
  ),
  connectionRequirements: z
    .array(
      z.strictObject({
        sourceConnectionId: z.string(),
        connectorId: z.string(),
        label: z.string().optional(),
        account: z.string().optional(),
        capabilities: z.array(z.string()),
      }),
    )
    .max(100)
    .optional()
    .describe('Unresolved transferred or removed account requirements. These are informational and grant no access.'),
  connectionSources: ConnectionBindingsSchema.optional().describe(
    'Read-only legacy or derived-resource provenance. It grants no service access and does not restrict local history, discovery or handoff.',
  ),
  connectionConsent: ConnectionConsentSchema.nullable()
    .optional()
    .describe('Read-only user disclosure approval. Account assignments alone do not grant approval.'),
  definitionVersion: z
    .int()
    .min(1)
    .nullable()
    .default(null)
    .describe('Read-only shipped system definition version; null for user Agents.'),
  icon: text(0, 80)
    .nullable()
    .default(null)
    .describe(
      'Read-only presentation icon id such as lucide:router or emoji:📊, chosen by the application; null uses the default avatar. Not configuration: setting it does not change revision.',
    ),
  id: AgentIdSchema,
  ownership: z.enum(['system', 'user']),
  directory: z.string(),
  revision: z.int().min(1),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type AgentRecordSchema = z.output<typeof AgentRecordSchema>;
