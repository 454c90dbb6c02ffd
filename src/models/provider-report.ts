import { PI_PACKAGE } from '@ulmira/pi-runtime/version';
import { modelTiers, providerName, tierPurpose } from '../contracts/models/provider.js';
import type { providerStatus } from '../contracts/models/provider-status.js';
import type { ProviderServices } from './service.js';

/** Which profiles could be started now. Only an execution shows that a request works. */
export async function providerReport(services: ProviderServices): Promise<providerStatus> {
  const { store, catalog, keys, kivo, runtime, runtimeUpdates } = services;
  const { modelProfiles, defaultTier } = store.get();
  const credentials = await services.credentials();
  const tiers = await Promise.all(
    modelTiers.map(async (tier) => {
      const profile = modelProfiles[tier];
      const modelKnown = await catalog.has(profile.provider, profile.model);
      const credentialPresent = credentials.some(({ provider, present }) => provider === profile.provider && present);
      const isSafe = !credentialPresent || (await catalog.destination(profile.provider, profile.model)) !== null;
      return {
        tier,
        purpose: tierPurpose[tier],
        profile,
        providerName: providerName(profile.provider),
        credentialPresent,
        modelKnown,
        ready: credentialPresent && modelKnown !== false,
        ...(!isSafe && { withholdsAccounts: true as const }),
        isDefault: tier === defaultTier,
      };
    }),
  );
  const last = runtime.last();
  return {
    credentials,
    tiers,
    keyStorage: keys.storage,
    defaultTier,
    ready: tiers.some(({ isDefault, ready }) => isDefault && ready),
    kivo: { reference: 'IBAHUNBT_MXG_JNT', present: kivo.enabled },
    runtime: { package: PI_PACKAGE.name, version: runtimeUpdates.executionVersion(), process: 'separate' },
    lastExecution: last && {
      id: last.id,
      status: last.status,
      endedAt: last.endedAt,
      failureCode: last.failure?.code ?? null,
    },
  };
}
