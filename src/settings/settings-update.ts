import { Refusal } from '../contracts/operation.js';
import type { SettingsPatchSchema, SettingsSchema } from '../contracts/settings/settings.js';
import type { SettingsStore } from './service.js';

export interface SettingsServices {
  readonly store: SettingsStore;
  /** Meanwhile nothing begins that works in the workspace folder. */
  readonly marks: { whileSwitchingWorkspace<Result>(work: () => Promise<Result>): Promise<Result> };
  /** Whether something works in the workspace folder, which it would lose. */
  readonly isWorkspaceBusy: () => boolean;
  readonly schedules: { isBusy(): boolean };
  readonly runtime: { stopCacheWarming(): void };
  /** Keeps an analysis of the workspace's logs in memory. */
  readonly syslog: { clear(): void };
}

/** Saves the patch. Another workspace must be idle before, and has its agents ready when anybody first sees it. */
export async function updateSettings(services: SettingsServices, patch: SettingsPatchSchema): Promise<SettingsSchema> {
  const { store, marks, isWorkspaceBusy, schedules, runtime, syslog } = services;
  if (schedules.isBusy() && ('workspaceDirectory' in patch || 'outputDirectory' in patch)) {
    const detail = 'Wait for or cancel scheduled work before changing its workspace or output folder.';
    throw new Refusal('EXECUTION_BUSY', detail);
  }
  const { workspaceDirectory } = patch;
  const chooses = workspaceDirectory !== undefined;
  const switches = chooses && (workspaceDirectory !== store.get().workspaceDirectory || !store.hold.isUsable());
  if (switches && isWorkspaceBusy()) {
    throw new Refusal('EXECUTION_BUSY', 'Stop active work before switching workspace.', ['workspaceDirectory']);
  }

  const save = () =>
    store.update(patch, (next) => (chooses ? prepareWorkspace(services, store.selectedWorkspace(next)) : undefined));
  try {
    const leave = () => {
      syslog.clear();
      return store.hold.settle();
    };
    const saved = await (switches ? marks.whileSwitchingWorkspace(() => save().finally(leave)) : save());
    if (switches || patch.cache) runtime.stopCacheWarming();
    return saved;
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error('The settings were not saved:', error);
    throw new Refusal('SAVE_FAILED');
  }
}

async function prepareWorkspace({ store, isWorkspaceBusy }: SettingsServices, folder: string): Promise<void> {
  if (folder === store.selectedWorkspace() && store.hold.isUsable()) return;
  if (isWorkspaceBusy()) throw new Refusal('EXECUTION_BUSY'); // begun while this change waited for its turn
  await store.hold.choose(folder);
}
