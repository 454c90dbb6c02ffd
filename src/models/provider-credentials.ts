import { type ProviderKeySaveSchema, providerSources } from '../contracts/models/provider.js';
import type { providerStatus } from '../contracts/models/provider-status.js';

/** A provider that takes an API key. */
export type KeyProvider = ProviderKeySaveSchema['provider'];

/** Keys by the variable of their provider. One such record is shared: every worker is started with what it holds then. */
export type CredentialEnvironment = Record<string, string | undefined>;

/** Tells of a credential where it is kept and whether it is there, never what it is. */
export type ProviderCredential = providerStatus['credentials'][number];

export const keyVariable = Object.fromEntries(
  providerSources.map(({ provider, reference }) => [provider, reference]),
) as Readonly<Record<KeyProvider, string>>;

const isKeyProvider = (provider: string): provider is KeyProvider => Object.hasOwn(keyVariable, provider);

/** The key as it stands in the environment; blanks alone are none. */
export function credentialValue(
  provider: string,
  env: Readonly<CredentialEnvironment> = process.env,
): string | undefined {
  const value = isKeyProvider(provider) ? env[keyVariable[provider]] : undefined;
  return value?.trim() ? value : undefined;
}

/** The provider keys of an environment, and nothing else of it. */
export const credentialEnvironment = (env: Readonly<CredentialEnvironment> = process.env): CredentialEnvironment =>
  Object.fromEntries(
    providerSources.flatMap(({ provider, reference }) => {
      const value = credentialValue(provider, env);
      return value === undefined ? [] : [[reference, value]];
    }),
  );

const discoverCredentials = (env: Readonly<CredentialEnvironment> = process.env): ProviderCredential[] =>
  providerSources.map(({ provider, name, reference }) => ({
    provider,
    name,
    source: 'environment',
    reference,
    present: credentialValue(provider, env) !== undefined,
  }));

export interface CredentialSources {
  readonly environment: Readonly<CredentialEnvironment>;
  readonly keyFile: { has(provider: string): boolean };
  readonly savedKeys: { has(provider: string): boolean };
  readonly subscription: { presence(): Promise<ProviderCredential> };
}

/** Every credential that a model profile can use, with the source that decides. */
export const providerCredentials = async (sources: CredentialSources): Promise<ProviderCredential[]> => [
  ...keyCredentials(sources),
  await sources.subscription.presence(),
];

/** The credential of one provider. Only that of the subscription is read from the disk. */
export async function providerCredential(
  sources: CredentialSources,
  provider: string,
): Promise<ProviderCredential | undefined> {
  const key = keyCredentials(sources).find((found) => found.provider === provider);
  if (key) return key;
  const subscription = await sources.subscription.presence();
  return subscription.provider === provider ? subscription : undefined;
}

const keyCredentials = (sources: Omit<CredentialSources, 'subscription'>): ProviderCredential[] =>
  discoverCredentials(sources.environment).map((found) => {
    if (sources.keyFile.has(found.provider)) {
      return { ...found, source: 'dotenv', reference: `.env: ${found.reference}` };
    }
    if (sources.savedKeys.has(found.provider)) {
      return { ...found, source: 'secure-storage', reference: 'Desktop secure storage' };
    }
    return found;
  });
