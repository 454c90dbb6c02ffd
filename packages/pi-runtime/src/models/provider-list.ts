import type { Api } from '../types.js';

export interface ProviderDefinition {
  readonly id: string;
  readonly name: string;
  /** The environment variable of the provider's key; a subscription has none and needs a sign-in. */
  readonly keyVariable?: string;
  readonly api: Api;
  readonly baseUrl: string;
  /** The provider's name in the price list. */
  readonly prices: string;
  /** Which entries of the price list the provider still serves under their ids. */
  readonly offers: RegExp;
  /** What the provider's own ids have in front of the price list's. */
  readonly idPrefix?: string;
}

export const CODEX = 'openai-codex';

export const PROVIDERS: readonly ProviderDefinition[] = [
  {
    id: 'openrouter',
    name: 'OpenRouter',
    keyVariable: 'OPENROUTER_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://openrouter.ai/api/v1',
    prices: 'openrouter',
    offers: /\//,
  },
  {
    id: 'anthropic',
    name: 'Anthropic',
    keyVariable: 'ANTHROPIC_API_KEY',
    api: 'anthropic-messages',
    baseUrl: 'https://api.anthropic.com/v1',
    prices: 'anthropic',
    offers: /^claude-[a-z]+-\d/,
  },
  {
    id: 'openai',
    name: 'OpenAI',
    keyVariable: 'OPENAI_API_KEY',
    api: 'openai-responses',
    baseUrl: 'https://api.openai.com/v1',
    prices: 'openai',
    offers: /^(gpt-(4\.1|4o|[5-9])|o[134])[^:]*$/,
  },
  {
    id: 'google',
    name: 'Google Gemini',
    keyVariable: 'GEMINI_API_KEY',
    api: 'google-generative-ai',
    baseUrl: 'https://generativelanguage.googleapis.com/v1beta',
    prices: 'google',
    offers: /^gem(ini-(2\.5|[3-9])|ma-[3-9])/,
  },
  {
    id: 'xai',
    name: 'xAI',
    keyVariable: 'XAI_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.x.ai/v1',
    prices: 'x-ai',
    offers: /^grok-([3-9]|build|code)/,
  },
  {
    id: 'deepseek',
    name: 'DeepSeek',
    keyVariable: 'DEEPSEEK_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.deepseek.com',
    prices: 'deepseek',
    offers: /^deepseek-(chat|reasoner|flash|v[4-9])/,
  },
  {
    id: 'groq',
    name: 'Groq',
    keyVariable: 'GROQ_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.groq.com/openai/v1',
    prices: 'groq',
    offers: /^(llama-3\.[13]-|openai\/|qwen\/|moonshotai\/|meta-llama\/llama-4)/,
  },
  {
    id: 'mistral',
    name: 'Mistral',
    keyVariable: 'MISTRAL_API_KEY',
    api: 'mistral-conversations',
    baseUrl: 'https://api.mistral.ai/v1',
    prices: 'mistral',
    offers: /-(latest|\d{4})$|^mistral-(medium-3|large-4)/,
  },
  {
    id: 'cerebras',
    name: 'Cerebras',
    keyVariable: 'CEREBRAS_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.cerebras.ai/v1',
    prices: 'cerebras',
    offers: /./,
  },
  {
    id: 'together',
    name: 'Together AI',
    keyVariable: 'TOGETHER_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.together.xyz/v1',
    prices: 'together',
    offers: /Llama-(3\.[13]|4)/,
  },
  {
    id: 'fireworks',
    name: 'Fireworks',
    keyVariable: 'FIREWORKS_API_KEY',
    api: 'openai-completions',
    baseUrl: 'https://api.fireworks.ai/inference/v1',
    prices: 'fireworks',
    offers: /./,
    idPrefix: 'accounts/fireworks/models/',
  },
  {
    id: CODEX,
    name: 'Codex subscription',
    api: 'openai-codex-responses',
    baseUrl: 'https://chatgpt.com/backend-api/codex',
    prices: 'openai',
    offers: /^gpt-(5\.([24-9]|3-codex)|[6-9])(?!.*(pro|nano))/,
  },
];

export const keyVariableOf = (provider: string): string | undefined =>
  PROVIDERS.find(({ id }) => id === provider)?.keyVariable;
