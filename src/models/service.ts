import { join } from 'node:path';
import type { ChatTargetSchema } from '../contracts/executions/execution.js';
import type { ExecutionOutcomeSchema } from '../contracts/executions/execution-outcome.js';
import type { CacheRuntimeStateSchema } from '../contracts/models/cache.js';
import { piPaths } from '../contracts/paths.js';
import type { Desktop } from '../platform/desktop.js';
import type { SettingsStore } from '../settings/service.js';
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

export { createKivo, gatedKivo, type Kivo } from './kivo.js';
export { effectiveProfile } from './model-profiles.js';
export type { CredentialEnvironment } from './provider-credentials.js';
export { PiRuntimeUpdates } from './runtime-version/pi-runtime-updates.js';
export { runtimeBackend } from './runtime-version/runtime-backend.js';

/** What the operations know of the model providers. */
export interface Providers {
  readonly credentials: () => Promise<ProviderCredential[]>;
  readonly credential: (provider: string) => Promise<ProviderCredential | undefined>;
  readonly catalog: ModelCatalog;
  readonly keys: ProviderEnv;
  readonly codexAuth: CodexAuth;
  /** The hosted chooser. */
  readonly kivo: Kivo;
}

/** The runs that use the models. */
export interface ModelRuns {
  /** Runs to the end. */
  run(request: {
    readonly target: ChatTargetSchema;
    readonly prompt: string;
    readonly profile: ExecutionOutcomeSchema['effective'];
    readonly timeoutMs?: number;
  }): Promise<{ readonly outcome: ExecutionOutcomeSchema }>;
  cancelTarget(targetId: string): Promise<void>;
  last(): ExecutionOutcomeSchema | null;
  /** What starts next has the keys of now. */
  refreshCredentials(): void;
  cacheStatus(targetId: string): CacheRuntimeStateSchema | null;
}

export interface ProviderServices extends Providers {
  readonly store: SettingsStore;
  readonly runtime: ModelRuns;
  /** The version of the model runtime that agents run with. */
  readonly runtimeVersion: string;
}

/** Opens all that has to do with model providers. Workers are started with the keys in `environment`. */
export async function openProviders(
  directory: string,
  { secrets, openWebPage }: Pick<Desktop, 'secrets' | 'openWebPage'>,
): Promise<Providers & { readonly environment: CredentialEnvironment }> {
  const { agentDir, authPath, modelsPath } = piPaths(directory);
  const environment = credentialEnvironment();
  const savedKeys = new ProviderKeys(join(directory, 'provider-keys.enc'), secrets);
  await savedKeys.load();
  const keys = new ProviderEnv(join(directory, '.env'), environment, savedKeys);
  await keys.load();

  const modelsStorePath = join(agentDir, 'models-store.json');
  const catalog = new ModelCatalog({ authPath, modelsPath, modelsStorePath }, environment);
  const codexAuth = new CodexAuth({ authPath, modelsPath, changed: () => catalog.invalidate(), openUrl: openWebPage });
  const sources = { environment, keyFile: keys, savedKeys, subscription: codexAuth };
  const credentials = () => providerCredentials(sources);
  const credential = (id: string) => providerCredential(sources, id);
  return { environment, credentials, credential, catalog, keys, codexAuth, kivo: createKivo() };
}
