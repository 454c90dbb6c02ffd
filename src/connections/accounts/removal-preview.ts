import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { RemovalPreviewSchema, RemovalTargetSchema } from '../../contracts/connections/removals.js';
import type { ScheduleSummarySchema } from '../../contracts/schedules/schedule.js';
import { sha256 } from '../../kernel/json.js';
import { ConnectionError } from '../errors.js';
import type { Accounts } from './accounts.js';
import type { ConnectionStore } from './connection-store.js';

const MAX_SHOWN = 20;

/** What a removal would touch, as it all stands now. */
export interface RemovalSubjects {
  readonly connections: Accounts;
  readonly connectionStore: ConnectionStore;
  readonly agents: readonly AgentRecordSchema[];
  readonly schedules: readonly ScheduleSummarySchema[];
  readonly isWorking: (agentId: string) => boolean;
}

export const previewRemoval = (subjects: RemovalSubjects, target: RemovalTargetSchema): RemovalPreviewSchema =>
  target.kind === 'connector' ? previewConnector(subjects, target) : previewAccount(subjects, target);

function previewConnector(subjects: RemovalSubjects, target: RemovalTargetSchema): RemovalPreviewSchema {
  const { connections, connectionStore, agents } = subjects;
  const { id } = target;
  const draft = connectionStore.state.drafts.find(({ definition }) => definition.id === id);
  if (!draft) throw new ConnectionError('connector-unavailable');
  const accounts = connections.list().filter(({ connectorId }) => connectorId === id);
  const setups = connectionStore.state.creations.filter(
    ({ connectorId, state }) => connectorId === id && state !== 'cancelled',
  );
  const users = agents.filter(({ enabledConnectors }) => enabledConnectors.includes(id));
  const blockers: [when: unknown, text: string][] = [
    [draft.archived, 'This custom connection has already been removed.'],
    [hasActiveWork(subjects), 'Finish or stop active work before removing a custom connection.'],
    [accounts.length, `Remove the ${accounts.length} saved account(s) using this custom connection first.`],
    [setups.length, `Remove the ${setups.length} unfinished setup(s) using this custom connection first.`],
    [users.length, 'Remove this custom connection from its Agents before removing the definition.'],
  ];
  return {
    ...target,
    label: `${draft.definition.label} (${id})`,
    impact: sha256(JSON.stringify({ target, draft, accounts, setups, users: revisionsOf(users) })),
    agents: shownAgents(users, () => false),
    schedules: [],
    blocker: firstOf(blockers),
  };
}

function previewAccount(subjects: RemovalSubjects, target: RemovalTargetSchema): RemovalPreviewSchema {
  const { connections, connectionStore, schedules } = subjects;
  const { id, kind } = target;
  const { record, label, connectorId } = kind === 'creation' ? creationOf(subjects, id) : accountOf(connections, id);
  const removeConnector =
    connectorId !== undefined &&
    !connections.list().some((other) => other.connectorId === connectorId && other.id !== id);
  // What comes with the application stays together, for the next account.
  const isKept = ({ ownership }: AgentRecordSchema) =>
    ownership === 'system' && connectorId !== undefined && connectionStore.isBuiltIn(connectorId);
  const usesConnector = (agent: AgentRecordSchema) =>
    removeConnector && !isKept(agent) && agent.enabledConnectors.includes(connectorId);
  const affected =
    kind === 'creation' ? [] : subjects.agents.filter((agent) => usesConnector(agent) || namesAccount(agent, id));
  const paused = schedules.filter(
    ({ agentId, state }) => state === 'enabled' && affected.some((agent) => agent.id === agentId),
  );
  const blockers: [when: unknown, text: string][] = [
    [hasActiveWork(subjects), 'Finish or stop active Agent work before removing a connection or setup.'],
    [connectorId === 'vopra', 'VOPRA is the shared built-in connection. Use Manage VOPRA to disconnect it.'],
    [
      affected.length > MAX_SHOWN || paused.length > MAX_SHOWN,
      'Too many affected items for one confirmation. Reduce the dependent assignments first.',
    ],
  ];
  return {
    ...target,
    label,
    impact: sha256(JSON.stringify({ target, record, affected: revisionsOf(affected), paused, removeConnector })),
    agents: shownAgents(affected, usesConnector),
    schedules: paused.slice(0, MAX_SHOWN).map(({ id, name }) => ({ id, name })),
    blocker: firstOf(blockers),
  };
}

interface Removed {
  readonly record: unknown;
  readonly label: string;
  readonly connectorId?: string;
}

function creationOf({ connectionStore }: RemovalSubjects, id: string): Removed {
  const record = connectionStore.state.creations.find((creation) => creation.id === id);
  if (!record) throw new ConnectionError('not-found');
  return { record, label: record.needs.service ?? record.needs.intent };
}

function accountOf(connections: Accounts, id: string): Removed {
  const record = connections.inspect(id);
  return { record, label: record.label, connectorId: record.connectorId };
}

const namesAccount = (
  { connections = [], resourceSelection, connectionSources = [] }: AgentRecordSchema,
  id: string,
): boolean =>
  [...connections, ...(resourceSelection?.connections ?? []), ...connectionSources].some(
    ({ connectionId }) => connectionId === id,
  );

const hasActiveWork = ({ agents, schedules, isWorking, connectionStore }: RemovalSubjects): boolean =>
  schedules.some(({ running }) => running) ||
  agents.some(({ id }) => isWorking(id)) ||
  connectionStore.state.changes.some(({ state }) => state === 'running');

const revisionsOf = (agents: readonly AgentRecordSchema[]) => agents.map(({ id, revision }) => [id, revision]);

const shownAgents = (
  agents: readonly AgentRecordSchema[],
  usesConnector: (agent: AgentRecordSchema) => boolean,
): RemovalPreviewSchema['agents'] =>
  agents.slice(0, MAX_SHOWN).map((agent) => {
    const { id, name, revision } = agent;
    return { id, name, revision, removeConnector: usesConnector(agent) };
  });

const firstOf = (blockers: readonly [when: unknown, text: string][]): string | null =>
  blockers.find(([when]) => when)?.[1] ?? null;
