import { join } from 'node:path';
import { piPaths } from '../contracts/paths.js';
import type { AgentRuntime } from '../executions/agent-runtime.js';
import type { SettingsStore } from '../settings/settings-store.js';
import { CodexAuth } from './codex-auth.js';
import { createKivo, type Kivo } from './kivo.js';
import { ModelCatalog } from './model-catalog.js';
import {
  type CredentialEnvironment,
  credentialEnvironment,
  type ProviderCredential,
  providerCredential,
  providerCredentials,
} from './provider-credentials.js';
import { ProviderEnv } from './provider-env.js';
import { ProviderKeys } from './provider-keys.js';
import type { SecretStorage } from './secret-storage.js';

/** What the operations know of the model providers. An isolated run has credentials and a catalogue, nothing else. */
export interface Providers {
  readonly credentials: () => Promise<ProviderCredential[]>;
  readonly credential: (provider: string) => Promise<ProviderCredential | undefined>;
  readonly catalog: ModelCatalog;
  readonly keys?: ProviderEnv;
  readonly codexAuth?: CodexAuth;
  readonly kivo?: Kivo;
}

export interface ProviderServices extends Providers {
  readonly store: SettingsStore;
  readonly runtime: Pick<AgentRuntime, 'run' | 'cancelTarget' | 'last' | 'refreshCredentials' | 'cacheStatus'>;
  /** The version of the model runtime that agents run with. */
  readonly runtimeVersion: string;
}

/** Opens all that has to do with model providers. Workers are started with the keys in `environment`. */
export async function openProviders(
  directory: string,
  storage: SecretStorage,
  openUrl: (url: string) => Promise<unknown>,
): Promise<Required<Providers> & { readonly environment: CredentialEnvironment }> {
  const { agentDir, authPath, modelsPath } = piPaths(directory);
  const environment = credentialEnvironment();
  const savedKeys = new ProviderKeys(join(directory, 'provider-keys.enc'), storage);
  await savedKeys.load();
  const keys = new ProviderEnv(join(directory, '.env'), environment, savedKeys);
  await keys.load();

  const modelsStorePath = join(agentDir, 'models-store.json');
  const catalog = new ModelCatalog({ authPath, modelsPath, modelsStorePath }, environment);
  const codexAuth = new CodexAuth({ authPath, modelsPath, changed: () => catalog.invalidate(), openUrl });
  const sources = { environment, keyFile: keys, savedKeys, subscription: codexAuth };
  const credentials = () => providerCredentials(sources);
  const credential = (id: string) => providerCredential(sources, id);
  return { environment, credentials, credential, catalog, keys, codexAuth, kivo: createKivo() };
}
