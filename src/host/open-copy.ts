import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Families } from '../contracts/families.js';
import { piPaths } from '../contracts/paths.js';
import type { Face } from '../desktop/service.js';
import type { Copy, CopyTerms } from '../improvement/service.js';
import { Disposal } from '../kernel/disposal.js';
import { isMissing } from '../kernel/errors.js';
import { quiet, Roster } from '../kernel/roster.js';
import type { SecretStorage } from '../platform/desktop.js';
import { SettingsStore } from '../settings/service.js';
import { openOperations } from './composition.js';
import type { Given } from './services.js';

const CLOSE_MS = 5_000;

/** Families that a copy does not answer, since they belong to the user or to this computer. */
const without: readonly (keyof Families)[] = [
  ...(['codexAuth', 'piRuntime', 'pricing', 'bundles'] as const),
  ...(['connections', 'connectionAccess', 'connectionSignIn', 'connectors', 'connectorDrafts'] as const),
  ...(['connectionCreation', 'connectionSetup', 'connectionChanges', 'connectionReads', 'disclosure'] as const),
  ...(['connectionRemoval', 'database', 'mail', 'vopra', 'connectorPlugins', 'deviceSnapshots'] as const),
];

/** In a copy, nobody is told anything. */
const noFace: Face = {
  service: undefined,
  outputs: undefined,
  executionEvent: () => {},
  agentStateChanged: () => {},
};

const noSecrets: SecretStorage = {
  available: async () => false,
  encrypt: () => Promise.reject(new Error('A copy of the application keeps no secrets.')),
  decrypt: () => Promise.reject(new Error('A copy of the application keeps no secrets.')),
};

/** Opens the application once more. Of the original it uses what is `given`, and closes none of that. */
export async function openCopy(
  given: Omit<Given, 'openCopy'>,
  { directory, timeoutMs, policy }: CopyTerms,
): Promise<Copy> {
  const { agentDir, authPath, modelsPath } = piPaths(given.store.dataDirectory());
  const own = piPaths(directory);
  await mkdir(own.agentDir, { recursive: true, mode: 0o700 });
  const models = await readFile(modelsPath).catch((error) => {
    if (isMissing(error)) return '';
    throw error;
  });
  if (models.length > 0) await writeFile(own.modelsPath, models, { mode: 0o600 });

  const store = new SettingsStore(join(directory, 'settings.json'));
  await store.load();
  const parts = new Disposal();
  const close = async () => {
    const open = await parts.close(CLOSE_MS);
    if (open.length > 0) throw new AggregateError(open, 'A copy of the application did not close.');
  };
  try {
    const { invoke, services } = await openOperations(
      { directory, roster: new Roster(parts) },
      {
        ...given,
        store,
        policy,
        without,
        face: noFace,
        secrets: noSecrets,
        outside: {},
        openCopy: () => Promise.reject(new Error('A copy of the application opens no further one.')),
        providers: { ...given.providers, kivo: quiet({ enabled: false, choose: async () => null }) },
        workers: { ...given.workers, timeoutMs, authPath, modelsStorePath: join(agentDir, 'models-store.json') },
      },
    );
    return {
      ask: async (operation, input) => (await invoke({ operation, input })).envelope,
      services,
      close,
    };
  } catch (error) {
    await close();
    throw error;
  }
}
