import type { AgentSchedules, AgentStore } from '../../agents/service.js';
import type { SettingsStore } from '../../settings/service.js';
import type { OutputStore } from '../output-store.js';

export interface OrphanServices {
  readonly store: Pick<SettingsStore, 'outputPlace'>;
  readonly agents: Pick<AgentStore, 'retainedIds'>;
  readonly schedules: Pick<AgentSchedules, 'orphanAgentIds' | 'deleteAgent'>;
  readonly outputs: OutputStore;
}

/** Moves away what agents have left behind whose folder and registration are both gone. */
export async function putOrphansAside({ store, agents, schedules, outputs }: OrphanServices): Promise<void> {
  const liveAgentIds = await agents.retainedIds();
  if (!liveAgentIds) return; // the registry is not whole, so nobody can tell who is gone
  const place = store.outputPlace();
  for (const agentId of await schedules.orphanAgentIds(liveAgentIds)) {
    if ((await agents.retainedIds())?.has(agentId) !== false) continue; // created since
    await schedules.deleteAgent(agentId, (retiredFolders) =>
      outputs.archiveRemoved(place, { liveAgentIds, retiredFolders }),
    );
  }
  await outputs.archiveRemoved(place, { liveAgentIds });
}
