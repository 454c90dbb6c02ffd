import type { AgentRecordSchema } from '../contracts/agents/agent.js';
import type { AgentDeleteSchema } from '../contracts/agents/agent-changes.js';
import type { AgentArchiveSchema } from '../contracts/agents/organization.js';
import { Refusal } from '../contracts/operation.js';
import type { SettingsStore } from '../settings/service.js';
import type { Marks } from './marks.js';
import type { AgentStore } from './store/agent-store.js';

/** What agents do at their appointed times. */
export interface AgentSchedules {
  isBusy(): boolean;
  pauseAgent(agentId: string): Promise<unknown>;
  /** The agents that schedules or their runs name beside `agentIds`. */
  orphanAgentIds(agentIds: ReadonlySet<string>): Promise<readonly string[]>;
  /** Deletes the agent's schedules with their runs. Before that, `putAside` gets the output folders of the runs. */
  deleteAgent(agentId: string, putAside: (folders: readonly string[]) => Promise<unknown>): Promise<void>;
  /** Whether this execution is a run of the schedule. */
  hasRun(scheduleId: string, executionId: string): Promise<boolean>;
}

/** What agents do at the moment. */
export interface AgentRuns {
  activeExecutionId(agentId: string): string | null;
  /** Resolves when the agent has stopped. */
  cancelTarget(agentId: string): Promise<void>;
  /** Forgets an idle agent with all that it did. */
  removeTarget(agentId: string, directory: string | undefined): void;
}

/** What agents have published stays when they go. */
export interface PublishedFiles {
  /** Keeps what is left of all other agents apart, and what is in the folders. */
  archiveRemoved(
    place: ReturnType<SettingsStore['outputPlace']>,
    agents: { readonly liveAgentIds: ReadonlySet<string>; readonly retiredFolders: readonly string[] },
  ): Promise<unknown>;
}

/** All that can be going on around an agent when it is to be put away. */
export interface AgentWork {
  readonly agents: AgentStore;
  readonly marks: Marks;
  readonly runtime: AgentRuns;
  readonly schedules: AgentSchedules;
  readonly store: Pick<SettingsStore, 'outputPlace'>;
  readonly outputs: PublishedFiles;
}

/** Stops the agent and deletes it with everything that is its own, once `keep` has saved what is to stay of it. */
export async function deleteAgent(
  { agents, marks, runtime, schedules, store, outputs }: AgentWork,
  request: AgentDeleteSchema,
  keep?: (agent: AgentRecordSchema) => Promise<void>,
): Promise<{ agentId: string; deleted: true }> {
  const { agentId, expectedRevision } = request;
  return marks.during('deletion', agentId, async () => {
    const agent = (await agents.list()).find(({ id }) => id === agentId); // its folder may be gone already
    if (agent) requireOwnAtRevision(agent, expectedRevision);
    await runtime.cancelTarget(agentId);
    if (agent) await keep?.(agent);
    await schedules.deleteAgent(agentId, async (retiredFolders) => {
      const liveAgentIds = await agents.retainedIds();
      liveAgentIds?.delete(agentId);
      if (liveAgentIds) await outputs.archiveRemoved(store.outputPlace(), { liveAgentIds, retiredFolders });
    });
    const deleted = await agents.delete(request);
    runtime.removeTarget(agentId, agent?.directory);
    return deleted;
  });
}

/** Puts an idle agent away, or takes it out again. Its schedules rest either way until the user resumes them. */
export async function archiveAgent(
  { agents, marks, schedules }: AgentWork,
  request: AgentArchiveSchema,
): Promise<{ agentId: string; revision: number; archived: boolean }> {
  const { agentId, expectedRevision, archived } = request;
  return marks.during('archiving', agentId, async () => {
    requireOwnAtRevision(await agents.get(agentId), expectedRevision);
    await schedules.pauseAgent(agentId).catch((error) => {
      const detail =
        error instanceof Error ? error.message : 'Cannot pause schedules. Agent archive state is unchanged.';
      throw new Refusal('AGENT_CONFLICT', detail);
    });
    const { revision } = await agents.archive(request).catch((error) => {
      if (!(error instanceof Refusal)) throw error;
      const detail = `${error.message} Schedules may already be paused; inspect before retrying.`;
      throw new Refusal(error.code, detail);
    });
    return { agentId, revision, archived };
  });
}

/** Asked before anything is stopped for the agent's sake. */
function requireOwnAtRevision(agent: AgentRecordSchema, expectedRevision: number): void {
  if (agent.ownership === 'system') throw new Refusal('AGENT_PROTECTED');
  if (agent.revision !== expectedRevision) throw new Refusal('AGENT_CONFLICT');
}
