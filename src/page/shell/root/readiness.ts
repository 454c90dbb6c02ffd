import type { ModelTierSchema } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { phrase } from '../../shared/language/translate.js';

export type Readiness = { ready: true; reason?: undefined } | { ready: false; reason: string };

const no = (reason: string): Readiness => ({ ready: false, reason });

/** Whether a message can be sent to a target, and what the user is told when it cannot. */
export function readinessOf(status?: providerStatus, target?: { tier?: ModelTierSchema | null }): Readiness {
  if (!status) return no(phrase('Checking the model provider…'));
  const entry = status.tiers.find(({ tier, isDefault }) => (target?.tier ? tier === target.tier : isDefault));
  if (!entry) return no(phrase('No model profile is set.'));
  const { profile, providerName } = entry;
  if (!entry.credentialPresent) {
    const credential = status.credentials.find(({ provider }) => provider === profile.provider);
    if (credential?.source === 'oauth') return no(phrase('Sign in to Codex in Configuration to use this profile.'));
    return no(`No ${providerName} credential was found in ${credential?.reference}.`);
  }
  // Null means that the catalogue could not be read, which is no reason to refuse.
  if (entry.modelKnown === false) {
    return no(`${profile.model}, the ${entry.tier} profile, is not available from ${providerName}.`);
  }
  return { ready: true };
}
