import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type {
  RemovalCommitSchema,
  RemovalPreviewSchema,
  RemovalTargetSchema,
} from '../../contracts/connections/removals.js';
import { Refusal } from '../../contracts/operation.js';
import type { ScheduleSummarySchema } from '../../contracts/schedules/schedule.js';
import { ConnectionError } from '../errors.js';
import { type Transports, transportOf } from '../transports.js';
import type { Accounts } from './accounts.js';
import type { ConnectionStore } from './connection-store.js';
import { previewRemoval } from './removal-preview.js';

export interface RemovalServices {
  readonly connections: Accounts;
  readonly connectionStore: ConnectionStore;
  readonly transports: Transports;
  readonly agents: {
    list(): Promise<readonly AgentRecordSchema[]>;
    detachConnection(
      connectionId: string,
      connectorId: string,
      affected: readonly RemovalPreviewSchema['agents'][number][],
    ): Promise<void>;
  };
  readonly schedules: {
    list(): Promise<{ schedules: ScheduleSummarySchema[] }>;
    pauseAgent(agentId: string): Promise<void>;
  };
  readonly runtime: { isBusy(agentId: string): boolean };
  readonly marks: {
    readonly switchingWorkspace: boolean;
    /** Refuses while the workspace changes. */
    whileRemovingConnection<Result>(work: () => Promise<Result>): Promise<Result>;
    any(mark: 'starting'): boolean;
  };
}

export async function inspectRemoval(
  services: RemovalServices,
  target: RemovalTargetSchema,
): Promise<RemovalPreviewSchema> {
  const { connections, connectionStore, agents, schedules, runtime, marks } = services;
  if (marks.switchingWorkspace) throw new Refusal('EXECUTION_BUSY');
  return inWords(async () =>
    previewRemoval(
      {
        connections,
        connectionStore,
        agents: await agents.list(),
        schedules: (await schedules.list()).schedules,
        isWorking: (agentId) => marks.any('starting') || runtime.isBusy(agentId),
      },
      target,
    ),
  );
}

/** Removes exactly what the user has seen. Nothing else of the application is served meanwhile. */
export async function commitRemoval(
  services: RemovalServices,
  { impact, confirm, ...target }: RemovalCommitSchema,
): Promise<{ id: string; removed: true }> {
  return services.marks.whileRemovingConnection(async () => {
    const preview = await inspectRemoval(services, target);
    if (preview.blocker !== null) throw new Refusal('EXECUTION_BUSY', preview.blocker);
    if (preview.impact !== impact) {
      throw new Refusal('CONNECTION_CONFLICT', 'Removal impact changed. Review the affected Agents again.');
    }
    if (target.kind === 'connection') return removeAccount(services, preview);
    await inWords(() => (target.kind === 'creation' ? cancelCreation : archiveConnector)(services, target.id));
    return { id: target.id, removed: true };
  });
}

/** Whatever stops it in between, the account stays in the list, signed out, and the user can go on. */
async function removeAccount(
  { connections, transports, agents, schedules }: RemovalServices,
  { id, agents: affected }: RemovalPreviewSchema,
): Promise<{ id: string; removed: true }> {
  const { connectorId, revision } = connections.get(id);
  const transport = transportOf(transports, connectorId);
  await transport.disconnect(id, revision);
  return inWords(async () => {
    const disconnected = connections.get(id).revision;
    for (const agent of affected) await schedules.pauseAgent(agent.id);
    await agents.detachConnection(id, connectorId, affected);
    const removed = await connections.removeDisconnected(id, disconnected);
    await transport.forget?.(id);
    return removed;
  });
}

async function cancelCreation({ connectionStore: store }: RemovalServices, id: string): Promise<void> {
  await store.change(({ creations }) => ({
    creations: creations.map((creation) =>
      creation.id === id
        ? { ...creation, state: 'cancelled', revision: creation.revision + 1, updatedAt: store.timestamp() }
        : creation,
    ),
  }));
}

/** The definition stays readable, and saving it again brings it back. */
async function archiveConnector({ connectionStore: store }: RemovalServices, id: string): Promise<void> {
  await store.change(({ drafts, connections, creations }) => {
    const isUsed =
      connections.some(({ connectorId }) => connectorId === id) ||
      creations.some(({ connectorId, state }) => connectorId === id && state !== 'cancelled');
    if (isUsed) throw new ConnectionError('invalid-configuration');
    return {
      drafts: drafts.map((draft) =>
        draft.definition.id === id
          ? { ...draft, archived: true, active: false, revision: draft.revision + 1, updatedAt: store.timestamp() }
          : draft,
      ),
    };
  });
}

async function inWords<Result>(work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (cause) {
    const reason = cause instanceof Error ? cause.message.replace(/\.$/, '') : undefined;
    const detail =
      reason === undefined
        ? 'Could not remove connection. Refresh and retry.'
        : `Removal could not finish: ${reason}. Refresh and review before retrying; completed disconnection or schedule pauses remain applied.`;
    throw new Refusal('CONNECTION_CONFLICT', detail).because(cause);
  }
}
