import { ProviderKeySaveSchema } from '../../../contracts/models/provider.js';
import type { providerStatus } from '../../../contracts/models/provider-status.js';
import { ask, type Bridge, HostRefusal } from '../../shared/bridge.js';

/** Of a key that cannot be one, the host says only that something is wrong. The contract says it in words. */
export function saveKey(api: Bridge, input: ProviderKeySaveSchema): Promise<providerStatus> {
  return ask(api, 'provider.key.save', input).catch((failure: unknown) => {
    const issue = ProviderKeySaveSchema.safeParse(input).error?.issues[0];
    throw issue && failure instanceof HostRefusal
      ? new HostRefusal({ ...failure.failure, message: issue.message })
      : failure;
  });
}
