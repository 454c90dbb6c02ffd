import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import type { ModelTierSchema } from '../../contracts/models/provider.js';
import { ask, type Bridge } from './bridge.js';
import { phrase } from './language/translate.js';
import { pagesOf, readPages } from './read-pages.js';

/** An agent as the page shows it, and whom a message can be for. */
export interface AgentDirectoryRow {
  id: string;
  name: string;
  kind: 'ask' | 'create' | 'agent';
  description: string;
  task: string;
  defaultTask: string;
  status: 'Running' | 'Ready' | 'Needs setup';
  resourceIssueCount: number;
  /** The conversation that its next message continues. */
  sessionId: string | null;
  ownership: 'system' | 'user';
  revision: number;
  /** Null follows the default. */
  tier: ModelTierSchema | null;
  freshOnActivation: boolean;
  connections: AgentRecordSchema['connections'];
  icon: string | null;
  groupId: string | null;
  favorite: boolean;
  archived: boolean;
  createdAt: string;
}

/**
 * Reads all agents, or fails with the host's message and gives nothing: half a list would look like deleted agents.
 * A read that nobody waits for any longer ends at its next request. `onRows` gets them page by page.
 */
export async function readAgentDirectory(
  api: Bridge,
  signal?: AbortSignal,
  onRows?: (rows: readonly AgentDirectoryRow[]) => void,
): Promise<AgentDirectoryRow[]> {
  const rows: AgentDirectoryRow[] = [];
  for await (const page of pagesOf(api, 'agents.list', {}, { signal })) {
    const read = await Promise.all(page.agents.map(({ id, revision }) => readRow(api, id, revision, signal)));
    signal?.throwIfAborted();
    rows.push(...read);
    onRows?.(read);
  }
  return rows;
}

async function readRow(api: Bridge, agentId: string, revision: number, signal?: AbortSignal) {
  const [json, state] = await Promise.all([
    readPages(api, 'agents.inspect', { agentId, expectedRevision: revision }, signal),
    ask(api, 'agents.state', { agentId }),
  ]);
  return rowOf(JSON.parse(json), state);
}

const kinds: Readonly<Record<string, AgentDirectoryRow['kind']>> = { 'dar-idovad': 'ask', 'create-agent': 'create' };
const statuses = { running: phrase('Running'), ready: phrase('Ready'), incomplete: phrase('Needs setup') } as const;
const noTask = phrase('Talk to define a task');

export function rowOf(record: AgentRecordSchema, state: AgentStateSchema): AgentDirectoryRow {
  const running = state.activeExecutionId !== null || state.preparing;
  return {
    id: record.id,
    name: record.name,
    kind: kinds[record.id] ?? 'agent',
    description: record.purpose,
    task: record.purpose || record.defaultTask || noTask,
    defaultTask: record.defaultTask,
    status: running ? statuses.running : state.ready ? statuses.ready : statuses.incomplete,
    resourceIssueCount: state.resourceIssues.length,
    sessionId: state.sessionId,
    ownership: record.ownership,
    revision: record.revision,
    tier: record.tier,
    freshOnActivation: record.new,
    connections: record.connections,
    icon: record.icon ?? null,
    groupId: record.groupId ?? null,
    favorite: record.favorite ?? false,
    archived: record.archived ?? false,
    createdAt: record.createdAt,
  };
}
