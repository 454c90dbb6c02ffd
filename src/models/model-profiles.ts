import type { ExecutionOutcomeSchema } from '../contracts/executions/execution-outcome.js';
import type { ModelTierSchema, ProviderConfigureSchema } from '../contracts/models/provider.js';
import { Refusal } from '../contracts/operation.js';
import type { SettingsSchema } from '../contracts/settings/settings.js';
import { definedFields } from '../kernel/records.js';
import type { SettingsStore } from '../settings/service.js';
import type { Providers } from './service.js';

/** What an execution of this tier runs with; without one, of the default tier. */
export function effectiveProfile(
  { modelProfiles, defaultTier, cache }: SettingsSchema,
  tier: ModelTierSchema = defaultTier,
): ExecutionOutcomeSchema['effective'] {
  return { tier, ...modelProfiles[tier], cache: { ...cache } };
}

/** Changes one profile. Refuses a model that its provider is known not to have. */
export async function configureProfile(
  store: SettingsStore,
  catalog: Pick<Providers['catalog'], 'has'>,
  { tier = store.get().defaultTier, setDefault, ...fields }: ProviderConfigureSchema,
): Promise<void> {
  const change = definedFields(fields);
  if (change.provider || change.model) {
    const { provider, model } = { ...store.get().modelProfiles[tier], ...change };
    const known = await catalog.has(provider, model);
    if (known === false) throw new Refusal('MODEL_UNAVAILABLE', undefined, [change.model ? 'model' : 'provider']);
  }
  try {
    await store.update(({ modelProfiles }) => ({
      modelProfiles: { ...modelProfiles, [tier]: { ...modelProfiles[tier], ...change } },
      ...(setDefault && { defaultTier: tier }),
    }));
  } catch (error) {
    console.error('The model profiles were not saved:', error);
    throw new Refusal('SAVE_FAILED');
  }
}
