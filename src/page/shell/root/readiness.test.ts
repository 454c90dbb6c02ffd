import { expect, test } from 'vitest';
import { defaultSettings } from '../../../contracts/settings/settings.js';
import { providerStatusOf } from '../../shared/bridge.fixture.js';
import { readinessOf } from './readiness.js';

const { high, medium, low } = defaultSettings.modelProfiles;
const codex = { ...high, provider: 'openai-codex' } as const;
const status = (present: boolean, modelKnown: boolean | null = true) => {
  const made = providerStatusOf({ ...defaultSettings, modelProfiles: { high: codex, medium, low } }, present);
  return { ...made, tiers: made.tiers.map((entry) => ({ ...entry, modelKnown })) };
};

type Case = [name: string, ...Parameters<typeof readinessOf>, reason: string | undefined];

test.each<Case>([
  ['before the status is known', undefined, {}, 'Checking the model provider…'],
  ['without any profile', { ...status(true), tiers: [] }, {}, 'No model profile is set.'],
  ['without a key', status(false), {}, 'No OpenRouter credential was found in OPENROUTER_API_KEY.'],
  ['signed out', status(false), { tier: 'high' }, 'Sign in to Codex in Configuration to use this profile.'],
  [
    'with a model that does not exist',
    status(true, false),
    { tier: null },
    'anthropic/claude-haiku-4.5, the medium profile, is not available from OpenRouter.',
  ],
  ['with a model that nobody could look up', status(true, null), {}, undefined],
])('%s', (_, provider, target, reason) => {
  expect(readinessOf(provider, target).reason).toBe(reason);
});
