import { join } from 'node:path';
import type { ExecutionOutcomeSchema } from '../contracts/executions/execution-outcome.js';
import type { ModelRuns } from '../contracts/executions/model-runs.js';
import type { CacheRuntimeStateSchema } from '../contracts/models/cache.js';
import { piPaths } from '../contracts/paths.js';
import { type Ground, type Opened, quiet } from '../kernel/roster.js';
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
import { PiRuntimeUpdates } from './runtime-version/pi-runtime-updates.js';
import { runtimeBackend } from './runtime-version/runtime-backend.js';

export { gatedKivo, type Kivo } from './kivo.js';
export { effectiveProfile } from './model-profiles.js';

/** What the operations know of the model providers. */
export interface Providers {
  readonly credentials: () => Promise<ProviderCredential[]>;
  readonly credential: (provider: string) => Promise<ProviderCredential | undefined>;
  readonly catalog: ModelCatalog;
  readonly keys: ProviderEnv;
  readonly codexAuth: CodexAuth;
  /** The hosted chooser. */
  readonly kivo: Kivo;
  /** The versions of the agent runtime on this computer. */
  readonly runtimeUpdates: PiRuntimeUpdates;
  /** The keys of now, by variable. */
  readonly environment: CredentialEnvironment;
}

/** The runs that use the models. */
interface ProviderRuns extends Pick<ModelRuns, 'run' | 'cancelTarget'> {
  last(): ExecutionOutcomeSchema | null;
  /** What starts next has the keys of now. */
  refreshCredentials(): void;
  cacheStatus(targetId: string): CacheRuntimeStateSchema | null;
}

export interface ProviderServices extends Omit<Providers, 'environment'> {
  readonly store: SettingsStore;
  readonly runtime: ProviderRuns;
}

/** Opens all that has to do with model providers. Workers are started with the keys in `environment`. */
export async function openProviders(
  { directory, roster }: Ground,
  { secrets, openWebPage }: Pick<Desktop, 'secrets' | 'openWebPage'>,
): Promise<Opened<Providers>> {
  const { agentDir, authPath, modelsPath } = piPaths(directory);
  const environment = credentialEnvironment();
  const savedKeys = new ProviderKeys(join(directory, 'provider-keys.enc'), secrets);
  await savedKeys.load();
  const keys = new ProviderEnv(join(directory, '.env'), environment, savedKeys);
  await keys.load();

  const modelsStorePath = join(agentDir, 'models-store.json');
  const catalog = new ModelCatalog({ authPath, modelsPath, modelsStorePath }, environment);
  const changed = () => catalog.invalidate();
  const codexAuth = roster.add(
    'model sign-in',
    new CodexAuth({ authPath, modelsPath, changed, openUrl: openWebPage }),
    {
      close: (signIn) => signIn.dispose(),
      holdsWorkspace: null,
      isAtWork: null,
    },
  );
  const sources = { environment, keyFile: keys, savedKeys, subscription: codexAuth };
  const credentials = () => providerCredentials(sources);
  const credential = (id: string) => providerCredential(sources, id);

  const versions = new PiRuntimeUpdates(join(directory, 'pi-runtimes'), runtimeBackend(process.env.RURAVO_PI_PACKAGE));
  const runtimeUpdates = roster.add('runtime updates', versions, {
    close: (updates) => updates.close(),
    holdsWorkspace: null,
    isAtWork: null,
  });
  await runtimeUpdates.load();
  return {
    environment: quiet(environment),
    credentials,
    credential,
    catalog: quiet(catalog),
    keys: quiet(keys),
    codexAuth,
    kivo: quiet(createKivo()),
    runtimeUpdates,
  };
}
