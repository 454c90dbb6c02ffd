import { type Handlers, Refusal } from '../contracts/operation.js';
import type { promptCache, provider } from '../contracts/provider-operations.js';
import type { AgentRuntime } from '../runtime/agent-runtime.js';
import { KeyStorageError } from '../runtime/provider-keys.js';
import type { Call } from './call.js';
import { configureProfile } from './model-profiles.js';
import { checkProvider } from './provider-check.js';
import { providerReport } from './provider-report.js';
import type { ProviderServices } from './providers.js';
import type { SettingsStore } from './settings-store.js';

export const providerHandlers = (services: ProviderServices): Handlers<typeof provider, Call> => ({
  'provider.status': () => providerReport(services),
  'provider.models': async (listing, refuse) => {
    const { modelProfiles, defaultTier } = services.store.get();
    const { provider = modelProfiles[defaultTier].provider } = listing;
    return (await services.catalog.page({ ...listing, provider })) ?? refuse('MODEL_CATALOG_UNAVAILABLE');
  },
  'provider.key.save': async ({ provider, apiKey }, refuse) => {
    if (!services.keys) return refuse('RUNTIME_UNAVAILABLE');
    await services.keys.save(provider, apiKey).catch(refuseUnsavedKey);
    services.runtime.refreshCredentials();
    return providerReport(services);
  },
  'provider.configure': async (change) => {
    await configureProfile(services.store, services.catalog, change);
    return providerReport(services);
  },
  'provider.check': (choice) => checkProvider(services, choice),
});

export const promptCacheHandlers = (
  store: SettingsStore,
  runtime?: Pick<AgentRuntime, 'cacheStatus'>,
): Handlers<typeof promptCache, Call> => ({
  'provider.cache': async ({ targetId }) => ({
    configured: store.get().cache,
    targetId,
    runtime: runtime?.cacheStatus(targetId) ?? null,
  }),
});

function refuseUnsavedKey(error: unknown): never {
  console.error('The API key was not saved:', error);
  const wayOut = error instanceof KeyStorageError ? ` ${error.detail}` : '';
  throw new Refusal(
    'SAVE_FAILED',
    `Could not save the API key. Check access to the application data folder and try again.${wayOut}`,
  );
}
