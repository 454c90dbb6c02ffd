import { z } from 'zod';
import { trimmedText } from '../text.js';

/** Providers that take an API key, each with the environment variable that may hold it. */
export const providerSources = [
  { provider: 'openrouter', name: 'OpenRouter', reference: 'OPENROUTER_API_KEY' },
  { provider: 'anthropic', name: 'Anthropic', reference: 'ANTHROPIC_API_KEY' },
  { provider: 'openai', name: 'OpenAI', reference: 'OPENAI_API_KEY' },
  { provider: 'google', name: 'Google Gemini', reference: 'GEMINI_API_KEY' },
  { provider: 'xai', name: 'xAI', reference: 'XAI_API_KEY' },
  { provider: 'deepseek', name: 'DeepSeek', reference: 'DEEPSEEK_API_KEY' },
  { provider: 'groq', name: 'Groq', reference: 'GROQ_API_KEY' },
  { provider: 'mistral', name: 'Mistral', reference: 'MISTRAL_API_KEY' },
  { provider: 'cerebras', name: 'Cerebras', reference: 'CEREBRAS_API_KEY' },
  { provider: 'together', name: 'Together AI', reference: 'TOGETHER_API_KEY' },
  { provider: 'fireworks', name: 'Fireworks', reference: 'FIREWORKS_API_KEY' },
] as const;

export const supportedProviders = [
  ...providerSources,
  { provider: 'openai-codex', name: 'Codex subscription', reference: 'Application Codex login' },
] as const;

export const ProviderIdSchema = z.enum(supportedProviders.map(({ provider }) => provider));
export type ProviderIdSchema = z.output<typeof ProviderIdSchema>;

/** The name that people know; an id outside the list stands for itself. */
export const providerName = (id: string): string =>
  supportedProviders.find(({ provider }) => provider === id)?.name ?? id;

export const ThinkingLevelSchema = z.enum(['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max']);
export type ThinkingLevelSchema = z.output<typeof ThinkingLevelSchema>;

export const modelTiers = ['high', 'medium', 'low'] as const;
export const ModelTierSchema = z.enum(modelTiers);
export type ModelTierSchema = z.output<typeof ModelTierSchema>;

export const tierPurpose: Readonly<Record<ModelTierSchema, string>> = {
  high: 'Hard reasoning, long analysis, work you will act on.',
  medium: 'Everyday tasks and conversation.',
  low: 'Short, cheap, high-volume work.',
};

export const ModelProfileSchema = z.strictObject({
  provider: ProviderIdSchema,
  model: trimmedText(1, 120).regex(/^[!-~]+$/, 'Use a provider model id, with no spaces.'),
  thinkingLevel: ThinkingLevelSchema,
});
export type ModelProfileSchema = z.output<typeof ModelProfileSchema>;

export const ModelProfilesSchema = z.strictObject({
  high: ModelProfileSchema,
  medium: ModelProfileSchema,
  low: ModelProfileSchema,
});
export type ModelProfilesSchema = z.output<typeof ModelProfilesSchema>;

export const defaultModelProfile: ModelProfileSchema = {
  provider: 'openrouter',
  model: 'anthropic/claude-haiku-4.5',
  thinkingLevel: 'off',
};
export const defaultModelProfiles: ModelProfilesSchema = {
  high: defaultModelProfile,
  medium: defaultModelProfile,
  low: defaultModelProfile,
};

export const ProviderKeySaveSchema = z.strictObject({
  provider: z.enum(providerSources.map(({ provider }) => provider)),
  apiKey: trimmedText(1, 4_096)
    .regex(/^[!-~]+$/, 'Use a key without spaces.')
    .regex(/^[^'"]*$/, 'Paste the API key without surrounding quotes.'),
});
export type ProviderKeySaveSchema = z.output<typeof ProviderKeySaveSchema>;

/** Changes one profile; without a tier, that of the default tier. */
export const ProviderConfigureSchema = z
  .strictObject({
    tier: ModelTierSchema.optional(),
    ...ModelProfileSchema.partial().shape,
    setDefault: z.boolean().optional(),
  })
  .refine(
    ({ tier: _, ...change }) => Object.values(change).some((value) => value !== undefined),
    'Provide at least one model setting.',
  );
export type ProviderConfigureSchema = z.output<typeof ProviderConfigureSchema>;
