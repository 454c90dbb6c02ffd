import { z } from 'zod';
import { text } from '../text.js';
import { AgentIdSchema } from './agent.js';
import { AgentConfigurationSchema, configurationRules } from './agent-configuration.js';
import { emptyResourceSelection } from './resource-selection.js';

export const AgentCreateSchema = AgentConfigurationSchema.extend({
  resourceSelection: configurationRules.resourceSelection.default(emptyResourceSelection),
  enabledConnectors: configurationRules.enabledConnectors.default([]),
  bash: z
    .boolean()
    .default(false)
    .describe(
      'Optional Bash tool, disabled by default. Enable only when the user has chosen shell access; codemode does not grant Bash. Preserve saved choices. Managed Bash requires the host sandbox; unavailable commands fail without blocking other tools.',
    ),
  codemode: z
    .boolean()
    .optional()
    .describe(
      'JavaScript orchestration of available tools, enabled by default. Save false only for an explicit user choice. Does not enable Bash or grant additional access.',
    ),
  instructions: text(0, 4_000)
    .default('')
    .describe(
      'Optional shared expertise, methods, tool use and constraints used by both Chat and Run. Omit when the saved task needs no additional methods; purpose is not copied into instructions. Put mandatory repeat-run publication requirements in outputRules and the saved task in defaultTask.',
    ),
});
export type AgentCreateSchema = z.output<typeof AgentCreateSchema>;

export const AgentSelectSchema = z.strictObject({ agentId: AgentIdSchema });
export type AgentSelectSchema = z.output<typeof AgentSelectSchema>;

/** Names an agent as the caller last saw it. */
export const seenAgent = { ...AgentSelectSchema.shape, expectedRevision: z.int().min(1) };

/** A field that the patch leaves out stays as it is saved. */
export const AgentUpdateSchema = z.strictObject({
  ...seenAgent,
  patch: z
    .strictObject(configurationRules)
    .partial()
    .refine((patch) => Object.values(patch).some((value) => value !== undefined), 'Supply at least one changed field.')
    .meta({ minProperties: 1 }),
});
export type AgentUpdateSchema = z.output<typeof AgentUpdateSchema>;

export const AgentDeleteSchema = z.strictObject({ ...seenAgent, confirm: z.literal(true) });
export type AgentDeleteSchema = z.output<typeof AgentDeleteSchema>;
