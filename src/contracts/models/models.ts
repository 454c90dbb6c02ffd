import { z } from 'zod';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { CacheStatusInputSchema, CacheStatusSchema } from './cache.js';
import { ModelListSchema } from './model-list.js';
import { ProviderConfigureSchema, ProviderKeySaveSchema } from './provider.js';
import { CheckResultSchema, CheckSchema, ModelPageSchema, providerStatus } from './provider-status.js';

export const provider = {
  'provider.cache': {
    summary: 'Inspect the prompt-cache settings and what the model session of one agent last reported of its cache.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: CacheStatusInputSchema,
    reply: CacheStatusSchema,
    errors: [],
    examples: [`ruruvevev call provider.cache '{"targetId":"dar-idovad"}'`],
  },
  'provider.status': {
    summary: 'Inspect credential presence, the three model profiles and whether each can be started.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: z.strictObject({}),
    reply: providerStatus,
    errors: [],
    constraints: [
      'Credential presence, readiness, and execution success are three separate facts.',
      'Each profile may use its own provider, so one tier can be ready while another is not.',
      'The credential value is never returned; only the supported source reference and whether it holds a value.',
      'modelKnown is null when the model catalog could not be read, which is not the same as an unknown model.',
      'Tiers are returned in the order high, medium, low.',
      'The top-level ready field describes the default tier only; each tier also reports its own.',
    ],
    examples: ['ruruvevev provider status'],
  },
  'provider.models': {
    summary: 'List model ids the configured provider offers, filtered and paged.',
    mutation: false,
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: ModelListSchema,
    reply: ModelPageSchema,
    errors: ['MODEL_CATALOG_UNAVAILABLE'],
    constraints: [
      "Reads the catalog of one provider; without a provider, that of the default tier's. The Codex subscription is openai-codex.",
      'Never asks the network: provider.models.refresh does. Only provider.check proves that an account can use a model.',
      'Ids keep one order and pages are bounded; complete says whether this was the last one.',
      'A cursor is good only for the provider and the query it was issued for. Cursors end with a restart, a catalog refresh, or after 2,048 newer ones.',
    ],
    examples: [
      'ruruvevev provider models --provider openrouter --limit 10',
      'ruruvevev provider models --provider openrouter --limit 10 --cursor <nextCursor>',
    ],
    verify: 'provider.configure with a listed model',
  },
  'provider.key.save': {
    summary:
      "Save or replace a provider API key in the application's encrypted key store. User only: enter secrets in the window or through CLI stdin. Applies to later executions without a restart; provider.status shows presence.",
    mutation: true,
    agents: {
      refuse: 'Enter API keys in model setup or CLI stdin, never in Agent chat.',
      everyone: true,
      after: 'size',
    },
    patience: LONG_WAIT_MS,
    secret: true,
    input: ProviderKeySaveSchema,
    reply: providerStatus,
    errors: ['SAVE_FAILED', 'RUNTIME_UNAVAILABLE', 'AGENT_PROTECTED'],
    constraints: [
      "The key is encrypted by the operating system's secret storage, kept in the application data folder and never returned. Never submit keys in Agent chat.",
      'Without secret storage nothing is saved. Set the variable of the provider, such as OPENAI_API_KEY, in the environment of the application instead.',
      'Entries of an existing plain .env file in the data folder win over saved keys, and those over the environment. Saving a key removes the entries of its provider from that file. Unrelated variables are never loaded.',
      'Saving is not validation: provider.check sends a minimal request, which the provider may bill. Replace revoked or expired keys here and test again.',
    ],
    examples: ['ruruvevev call provider.key.save --stdin'],
    verify: 'provider.status for presence only; provider.check for a real request',
  },
  'provider.configure': {
    summary:
      'Save one of the three model profiles, and optionally make it the default. Repeat with the same values safely.',
    mutation: true,
    changes: 'user',
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: ProviderConfigureSchema,
    reply: providerStatus,
    errors: ['MODEL_UNAVAILABLE', 'SAVE_FAILED'],
    constraints: [
      'Three profiles exist: high, medium, low. Each may name its own provider and model, and none holds a credential.',
      "Omitting tier changes the current default tier's profile.",
      'All three start identical, so one configured profile is enough to run.',
      'A model the provider catalog does not list is rejected rather than replaced with a working one.',
      'A change applies to the next execution, not to work already running.',
    ],
    examples: [
      `ruruvevev provider configure --tier high '{"provider":"anthropic","model":"claude-haiku-4-5"}'`,
      `ruruvevev provider configure --tier high '{"setDefault":true}'`,
    ],
    verify: 'provider.status; provider.check',
  },
  'provider.check': {
    summary:
      'Send one minimal request to the provider of a model profile. Proves that credential and model work together.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'nothing',
    repeat: 'replayed',
    patience: LONG_WAIT_MS,
    input: CheckSchema,
    reply: CheckResultSchema,
    errors: [
      'PROVIDER_CREDENTIAL_MISSING',
      'PROVIDER_CREDENTIAL_REJECTED',
      'MODEL_UNAVAILABLE',
      'EXECUTION_TIMEOUT',
      'EXECUTION_FAILED',
      'RUNTIME_UNAVAILABLE',
    ],
    constraints: [
      "The provider may bill the request. Without a tier the default tier's profile is checked.",
      'A provider and a model given together are tried with thinking off; no saved profile changes.',
      'An optional idempotency key replays the first result until the application restarts.',
    ],
    examples: ['ruruvevev provider check --tier medium --idempotency-key check-1'],
    verify: 'provider.status',
  },
} as const satisfies Family;
