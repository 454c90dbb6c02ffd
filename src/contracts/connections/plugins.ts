import { z } from 'zod';
import type { Family } from '../operation.js';
import { RevisionSchema } from './account.js';
import { IdentifierSchema } from './connector.js';
import { call, connectionErrors } from './family.js';

/** A package of connectors that the user has switched on or off. */
export const PluginStateSchema = z.strictObject({
  id: IdentifierSchema,
  enabled: z.boolean(),
  revision: RevisionSchema,
});
export type PluginStateSchema = z.output<typeof PluginStateSchema>;

export const PluginEntrySchema = z.strictObject({
  ...PluginStateSchema.shape,
  source: z.enum(['bundled', 'created']),
  connectors: z.array(z.string()),
});
export type PluginEntrySchema = z.output<typeof PluginEntrySchema>;

export const PluginConfigureSchema = z.strictObject({
  id: IdentifierSchema,
  enabled: z.boolean(),
  expectedRevision: RevisionSchema,
});
export type PluginConfigureSchema = z.output<typeof PluginConfigureSchema>;

/** Packages of connectors, switched on and off as a whole. */
export const plugins = {
  'plugins.list': {
    summary:
      'List bundled and created integration packages and enabled state. Does not discover or install external Pi extensions.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: z.strictObject({}),
    reply: z.strictObject({ plugins: z.array(PluginEntrySchema) }),
    errors: connectionErrors,
    examples: [call('plugins.list', {})],
  },
  'plugins.inspect': {
    summary: 'Inspect a bundled or created integration package and its connector IDs.',
    mutation: false,
    agents: 'allowed',
    shows: 'shared',
    input: z.strictObject({ id: IdentifierSchema }),
    reply: PluginEntrySchema,
    errors: connectionErrors,
    examples: [call('plugins.inspect', { id: 'standard-mail' })],
  },
  'plugins.configure': {
    summary:
      'Enable or disable an integration package using expectedRevision. Invalidates capability checks and in-flight grants, preserving saved account configuration.',
    mutation: true,
    changes: 'user',
    agents: 'allowed',
    shows: 'shared',
    input: PluginConfigureSchema,
    reply: PluginStateSchema,
    errors: connectionErrors,
    examples: [call('plugins.configure', { id: 'standard-mail', expectedRevision: 1, enabled: false })],
  },
} as const satisfies Family;
