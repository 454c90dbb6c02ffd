import { provider as family } from '../../contracts/models/models.js';
import { Refusal } from '../../contracts/operation.js';
import { serve } from '../../contracts/serve.js';
import { configureProfile } from '../model-profiles.js';
import { checkProvider } from '../provider-check.js';
import { KeyStorageError } from '../provider-keys.js';
import { providerReport } from '../provider-report.js';
import type { ProviderServices } from '../service.js';

export const providerHandlers = (services: ProviderServices) =>
  serve(family, {
    'provider.status': () => providerReport(services),
    'provider.models': async (listing, { refuse }) => {
      const { modelProfiles, defaultTier } = services.store.get();
      const { provider = modelProfiles[defaultTier].provider } = listing;
      const { catalog } = services;
      return (await catalog.page({ ...listing, provider })) ?? refuse('MODEL_CATALOG_UNAVAILABLE', catalog.fault);
    },
    'provider.key.save': async ({ provider, apiKey }) => {
      await services.keys.save(provider, apiKey).catch(refuseUnsavedKey);
      services.runtime.refreshCredentials();
      return providerReport(services);
    },
    'provider.configure': async (change) => {
      await configureProfile(services.store, services.catalog, change);
      return providerReport(services);
    },
    'provider.check': (choice) => checkProvider(services, choice),
    'provider.cache': async ({ targetId }) => ({
      configured: services.store.get().cache,
      targetId,
      runtime: services.runtime.cacheStatus(targetId),
    }),
  });

function refuseUnsavedKey(error: unknown): never {
  console.error('The API key was not saved:', error);
  // No folder and no disk is to blame then.
  const own = error instanceof KeyStorageError ? { message: error.detail } : undefined;
  const general = 'Could not save the API key. Check access to the application data folder and try again.';
  throw new Refusal('SAVE_FAILED', general, [], own);
}
