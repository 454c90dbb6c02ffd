import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { text, trimmedText } from '../text.js';

export const PiPluginSource = trimmedText(1, 400).regex(
  /^(npm:|git:|\/|[A-Za-z]:[\\/])[^\r\n\0]*$/,
  'Use npm:package@version, git:repository, or an absolute local path.',
);
export type PiPluginSource = z.output<typeof PiPluginSource>;

/** What callers see of an installation. Its store keeps more, which this record drops. */
export const PiPluginSchema = z.object({
  id: UuidSchema,
  source: PiPluginSource,
  status: z.enum(['installing', 'cancelling', 'installed', 'failed', 'cancelled', 'interrupted', 'removed']),
  /** Whether agents that select the plug-in load it in their next executions. */
  enabled: z.boolean(),
  message: text(0, 500),
  createdAt: z.string(),
  updatedAt: z.string(),
});
export type PiPluginSchema = z.output<typeof PiPluginSchema>;

export const PiPluginListInput = z.strictObject({ offset: z.int().min(0).default(0) });
export type PiPluginListInput = z.output<typeof PiPluginListInput>;

export const PiPluginListResult = z.object({
  items: z.array(PiPluginSchema).max(5),
  nextOffset: z.int().nullable(),
});
export type PiPluginListResult = z.output<typeof PiPluginListResult>;

export const PiPluginInstallSchema = z.strictObject({ source: PiPluginSource });
export type PiPluginInstallSchema = z.output<typeof PiPluginInstallSchema>;

export const PiPluginSelect = z.strictObject({ id: UuidSchema });
export type PiPluginSelect = z.output<typeof PiPluginSelect>;

export const PiPluginConfigureSchema = PiPluginSelect.extend({ enabled: z.boolean() });
export type PiPluginConfigureSchema = z.output<typeof PiPluginConfigureSchema>;
