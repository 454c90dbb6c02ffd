import { z } from 'zod';
import { executionState } from '../executions/execution-history.js';
import { ModelProfileSchema, ModelTierSchema, ThinkingLevelSchema } from './provider.js';

/** A provider and a model try another pair than the profile's, without changing it. */
export const CheckSchema = z
  .strictObject({
    tier: ModelTierSchema.optional(),
    provider: ModelProfileSchema.shape.provider.optional(),
    model: ModelProfileSchema.shape.model.optional(),
  })
  .refine(
    ({ provider, model }) => (provider === undefined) === (model === undefined),
    'Provide both provider and model, or neither.',
  );
export type CheckSchema = z.output<typeof CheckSchema>;

/** Tells of credentials where they are kept and whether they are there, never what they are. */
export const providerStatus = z.strictObject({
  credentials: z.array(
    z.strictObject({
      provider: z.string(),
      name: z.string(),
      source: z.enum(['environment', 'oauth', 'secure-storage', 'dotenv']),
      reference: z.string(),
      present: z.boolean(),
    }),
  ),
  tiers: z.array(
    z.strictObject({
      tier: ModelTierSchema,
      purpose: z.string(),
      profile: ModelProfileSchema,
      providerName: z.string(),
      credentialPresent: z.boolean(),
      /** Null when the catalogue of models could not be read. */
      modelKnown: z.boolean().nullable(),
      ready: z.boolean(),
      /** Nobody vouches for the way to the provider, so that it hears nothing of the user's accounts. */
      withholdsAccounts: z.literal(true).optional(),
      isDefault: z.boolean(),
    }),
  ),
  keyStorage: z.strictObject({ path: z.string(), error: z.string().nullable() }).optional(),
  defaultTier: ModelTierSchema,
  ready: z.boolean(),
  kivo: z.strictObject({ reference: z.literal('IBAHUNBT_MXG_JNT'), present: z.boolean() }),
  runtime: z.strictObject({ package: z.string(), version: z.string(), process: z.literal('separate') }),
  lastExecution: z
    .strictObject({
      id: z.string(),
      status: executionState,
      endedAt: z.string().nullable(),
      failureCode: z.string().nullable(),
    })
    .nullable(),
});
export type providerStatus = z.output<typeof providerStatus>;

export const ModelPageSchema = z.strictObject({
  provider: z.string(),
  models: z.array(z.string()),
  nextCursor: z.string().nullable(),
  complete: z.boolean(),
  total: z.number(),
});
export type ModelPageSchema = z.output<typeof ModelPageSchema>;

/** A check that failed is a failure, never this record. */
export const CheckResultSchema = z.strictObject({
  provider: z.string(),
  tier: ModelTierSchema,
  model: z.string(),
  thinkingLevel: ThinkingLevelSchema,
  outcome: z.literal('succeeded'),
  latencyMs: z.number(),
  reply: z.string(),
});
export type CheckResultSchema = z.output<typeof CheckResultSchema>;
