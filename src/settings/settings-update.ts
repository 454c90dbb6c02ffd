import type { AgentStore } from '../agents/agent-store.js';
import type { AgentSchedules } from '../agents/agent-work.js';
import type { Marks } from '../agents/marks.js';
import { Refusal } from '../contracts/operation.js';
import type { SettingsPatchSchema, SettingsSchema } from '../contracts/settings/settings.js';
import type { AgentRuntime } from '../executions/agent-runtime.js';
import type { SettingsStore } from './settings-store.js';

export interface SettingsServices {
  readonly store: SettingsStore;
  readonly marks: Marks;
  /** Whether something works in the workspace folder, which it would lose. */
  readonly isWorkspaceBusy: () => boolean;
  readonly agents?: Pick<AgentStore, 'bootstrap'>;
  readonly schedules?: Pick<AgentSchedules, 'isBusy'>;
  readonly runtime?: Pick<AgentRuntime, 'stopCacheWarming'>;
}

/** Saves the patch. Another workspace must be idle before, and has its agents ready when anybody first sees it. */
export async function updateSettings(services: SettingsServices, patch: SettingsPatchSchema): Promise<SettingsSchema> {
  const { store, marks, isWorkspaceBusy, schedules, runtime } = services;
  if (schedules?.isBusy() && ('workspaceDirectory' in patch || 'outputDirectory' in patch)) {
    const detail = 'Wait for or cancel scheduled work before changing its workspace or output folder.';
    throw new Refusal('EXECUTION_BUSY', detail);
  }
  const { workspaceDirectory = store.get().workspaceDirectory } = patch;
  const switches = workspaceDirectory !== store.get().workspaceDirectory;
  if (switches && isWorkspaceBusy()) {
    throw new Refusal('EXECUTION_BUSY', 'Stop active work before switching workspace.', ['workspaceDirectory']);
  }

  if (switches) marks.switchingWorkspace = true;
  try {
    const saved = await store.update(patch, (next) => prepareWorkspace(services, store.workspace(next)));
    if (switches || patch.cache) runtime?.stopCacheWarming();
    return saved;
  } catch (error) {
    if (error instanceof Refusal) throw error;
    console.error('The settings were not saved:', error);
    throw new Refusal('SAVE_FAILED');
  } finally {
    if (switches) marks.switchingWorkspace = false;
  }
}

async function prepareWorkspace({ store, isWorkspaceBusy, agents }: SettingsServices, folder: string): Promise<void> {
  if (folder === store.workspace()) return;
  if (isWorkspaceBusy()) throw new Refusal('EXECUTION_BUSY'); // begun while this change waited for its turn
  await agents?.bootstrap(folder);
}
