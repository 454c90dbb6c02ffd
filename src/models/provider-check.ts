import { errorCodes } from '../contracts/failure.js';
import type { CheckResultSchema, CheckSchema } from '../contracts/models/provider-status.js';
import { Refusal } from '../contracts/operation.js';
import { cutText } from '../kernel/text.js';
import { effectiveProfile } from './model-profiles.js';
import type { ProviderServices } from './service.js';

const CHECK_TARGET = { id: 'provider-check', name: 'Provider check', kind: 'ask' } as const;
const CHECK_PROMPT = 'Reply with exactly: Connection successful';
const CHECK_MS = 60_000;

/** Asks a model for two words. Without a provider and a model, those of the profile are tried as they are. */
export async function checkProvider(
  { store, credential, catalog, runtime }: ProviderServices,
  { tier: asked, provider, model }: CheckSchema,
): Promise<CheckResultSchema> {
  const saved = effectiveProfile(store.get(), asked);
  const profile = provider && model ? { ...saved, provider, model, thinkingLevel: 'off' as const } : saved;
  const { tier, thinkingLevel } = profile;
  if (!(await credential(profile.provider))?.present) {
    throw new Refusal('PROVIDER_CREDENTIAL_MISSING', undefined, ['provider']);
  }
  if ((await catalog.has(profile.provider, profile.model)) === false) {
    throw new Refusal('MODEL_UNAVAILABLE', undefined, ['model']);
  }

  const target = { ...CHECK_TARGET, id: `${CHECK_TARGET.id}-${tier}` };
  const begun = performance.now();
  const { outcome } = await runtime.run({ target, prompt: CHECK_PROMPT, profile, timeoutMs: CHECK_MS });
  await runtime.cancelTarget(target.id);
  if (outcome.status !== 'succeeded') {
    const code = errorCodes.find((known) => known === outcome.failure?.code) ?? 'EXECUTION_FAILED';
    throw new Refusal(code, outcome.failure?.message);
  }
  return {
    provider: profile.provider,
    tier,
    model: profile.model,
    thinkingLevel,
    outcome: 'succeeded',
    latencyMs: outcome.durationMs ?? Math.round(performance.now() - begun),
    reply: cutText(outcome.outputPreview, { units: 200 }),
  };
}
