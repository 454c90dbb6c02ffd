import type { OutsideAdapters } from '../connections/service.js';
import type { Shell } from '../desktop/service.js';
import type { WorkerFork } from '../executions/service.js';
import type { Disposal } from '../kernel/disposal.js';
import { Roster } from '../kernel/roster.js';
import { openProviders } from '../models/service.js';
import type { SettingsStore } from '../settings/service.js';
import { type Operations, openOperations } from './composition.js';
import { openCopy } from './open-copy.js';
import type { Given } from './services.js';

export interface ApplicationParts {
  readonly version: string;
  readonly store: SettingsStore;
  readonly shell: Shell;
  readonly fork: WorkerFork | undefined;
  readonly outside: OutsideAdapters | undefined;
}

/** Opens the application of the user. */
export async function openApplication(
  directory: string,
  parts: Disposal,
  { version, store, shell, fork, outside }: ApplicationParts,
): Promise<Operations> {
  const ground = { directory, roster: new Roster(parts) };
  const given: Omit<Given, 'openCopy'> = {
    version,
    store,
    outside,
    providers: await openProviders(ground, shell.system),
    face: shell,
    secrets: shell.system.secrets,
    workers: { fork },
    without: [],
    policy: () => {},
  };
  return openOperations(ground, { ...given, openCopy: (terms) => openCopy(given, terms) });
}
