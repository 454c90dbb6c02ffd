import { z } from 'zod';
import { ASSISTANT_ID } from '../agents/assistant.js';
import { text } from '../text.js';

export const CacheSettingsSchema = z.strictObject({
  retention: z
    .enum(['none', 'short', 'long'])
    .describe(
      'Pi cache controls: none disables client cache hints, short uses provider defaults, long requests supported extended retention. Provider automatic caching may still occur.',
    ),
  warming: z
    .enum(['off', 'streaming', 'idle'])
    .describe(
      'Off sends no warming requests; streaming warms eligible active runs; idle also warms between runs with extra provider usage.',
    ),
  showNotices: z.boolean().describe('Include cache decisions in execution diagnostic events.'),
});
export type CacheSettingsSchema = z.output<typeof CacheSettingsSchema>;

export const defaultCacheSettings: CacheSettingsSchema = {
  retention: 'short',
  warming: 'streaming',
  showNotices: false,
};

export const CacheStatusInputSchema = z.strictObject({ targetId: text(1, 120).default(ASSISTANT_ID) });
export type CacheStatusInputSchema = z.output<typeof CacheStatusInputSchema>;

/** What the model session of a running agent last reported. */
export const CacheRuntimeStateSchema = z.strictObject({
  executionId: z.string(),
  provider: z.string(),
  model: z.string(),
  /** In force for the session; `warming` reads "off" once it was stopped. */
  effective: CacheSettingsSchema,
  observedAt: z.string(),
  lifetimeSeconds: z.number().nullable(),
  state: z.enum(['inactive', 'scheduled', 'refreshing']),
  reason: text(0, 500).nullable(),
  nextWarmAt: z.string().nullable(),
  expectedSavingsUSD: z.number().nullable(),
  subscription: z.boolean(),
});
export type CacheRuntimeStateSchema = z.output<typeof CacheRuntimeStateSchema>;

export const CacheStatusSchema = z.strictObject({
  configured: CacheSettingsSchema,
  targetId: z.string(),
  runtime: CacheRuntimeStateSchema.nullable(),
});
export type CacheStatusSchema = z.output<typeof CacheStatusSchema>;
