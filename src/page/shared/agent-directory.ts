import type { AgentRecordSchema } from '../../contracts/agents/agent.js';
import type { AgentStateSchema } from '../../contracts/agents/agent-state.js';
import { targetKindOf } from '../../contracts/agents/assistant.js';
import type { ModelTierSchema } from '../../contracts/models/provider.js';
import { ask, type Bridge, HostRefusal } from './bridge.js';
import { sortRows } from './kit/sort.js';
import { phrase, t } from './language/translate.js';
import type { Data } from './operations.js';
import { readPages } from './read-pages.js';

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
  /** The conversation that the next message to the agent continues. */
  sessionId: string | null;
  ownership: 'system' | 'user';
  revision: number;
  /** Null follows the default. */
  tier: ModelTierSchema | null;
  freshOnActivation: boolean;
  /** The accounts that the agent's settings let it use. */
  allowedConnectionIds: readonly string[];
  icon: string | null;
  groupId: string | null;
  favorite: boolean;
  archived: boolean;
  createdAt: string;
}

/** As many as fill a window. */
const SCREENFUL = 40;
/** So many agents at once keep the host busy, and leave other requests their turn. */
const AT_ONCE = 24;

/**
 * Reads all agents, or fails with the host's message and gives nothing: half a list would look like deleted agents.
 * A read that nobody waits for any longer ends at its next request. `onRows` gets them in portions, first those that are
 * seen first: the assistant with the other system agents, then the rest by their names.
 */
export async function readAgentDirectory(
  api: Bridge,
  signal?: AbortSignal,
  onRows?: (rows: readonly AgentDirectoryRow[]) => void,
): Promise<AgentDirectoryRow[]> {
  const known = new Map<string, AgentDirectoryRow>();
  const read = async (agents: readonly Summary[]) => {
    const rows = await readRows(api, agents, signal);
    signal?.throwIfAborted();
    for (const row of rows) known.set(row.id, row);
    onRows?.(rows);
  };
  const { agents, nextOffset } = await ask(api, 'agents.list', { offset: 0 });
  const [others] = await Promise.all([nextOffset === null ? [] : listFrom(api, nextOffset, signal), read(agents)]);
  const byName = sortRows(others, ({ name }) => name);
  for (const portion of [byName.slice(0, SCREENFUL), byName.slice(SCREENFUL)]) if (portion.length) await read(portion);
  return [...agents, ...others].map(({ id }) => known.get(id) as AgentDirectoryRow);
}

type Summary = Data<'agents.list'>['agents'][number];

/**
 * The agents behind the first page, which tells how long pages are. Each turn asks for twice as many: every answer has a
 * long way to go, and a thousand agents fill two hundred pages. Behind one that is shorter, the next turn begins anew.
 */
async function listFrom(api: Bridge, pageLength: number, signal?: AbortSignal): Promise<Summary[]> {
  const agents: Summary[] = [];
  for (let offset = pageLength, count = 2; ; count *= 2) {
    const offsets = Array.from({ length: count }, (_, index) => offset + index * pageLength);
    const pages = await Promise.all(offsets.map((from) => ask(api, 'agents.list', { offset: from })));
    signal?.throwIfAborted();
    for (const [index, page] of pages.entries()) {
      if (offsets[index] !== offset) break;
      agents.push(...page.agents);
      if (page.nextOffset === null) return agents;
      if (page.nextOffset <= offset) throw new Error(t('The details could not be fully loaded. Please retry.'));
      offset = page.nextOffset;
    }
  }
}

async function readRows(api: Bridge, agents: readonly Summary[], signal?: AbortSignal): Promise<AgentDirectoryRow[]> {
  const rows: AgentDirectoryRow[] = [];
  const waiting = agents.values();
  const readOn = async () => {
    for (const agent of waiting) {
      rows.push(await readAgent(api, agent.id, agent.revision, signal).catch((failure) => lostRow(agent, failure)));
    }
  };
  await Promise.all(Array.from({ length: AT_ONCE }, readOn));
  return rows;
}

/** One agent as it is now, or as it was at that revision. */
export async function readAgent(api: Bridge, agentId: string, expectedRevision?: number, signal?: AbortSignal) {
  const [json, state] = await Promise.all([
    readPages(api, 'agents.inspect', { agentId, ...(expectedRevision && { expectedRevision }) }, signal),
    ask(api, 'agents.state', { agentId }),
  ]);
  return rowOf(JSON.parse(json), state);
}

const statuses = { running: phrase('Running'), ready: phrase('Ready'), incomplete: phrase('Needs setup') } as const;
const noTask = phrase('Talk to define a task');

/** An agent whose folder is lost hides no others. It says what it lacks, and can be deleted. */
function lostRow({ id, name, ownership, revision }: Summary, failure: unknown): AgentDirectoryRow {
  if (!(failure instanceof HostRefusal) || failure.failure.code !== 'AGENT_STORAGE_FAILED') throw failure;
  return {
    id,
    name,
    ownership,
    revision,
    kind: targetKindOf(id),
    description: failure.message,
    task: failure.message,
    defaultTask: '',
    status: statuses.incomplete,
    resourceIssueCount: 0,
    sessionId: null,
    freshOnActivation: false,
    tier: null,
    allowedConnectionIds: [],
    icon: null,
    groupId: null,
    favorite: false,
    archived: false,
    createdAt: '',
  };
}

export function rowOf(record: AgentRecordSchema, state: AgentStateSchema): AgentDirectoryRow {
  const running = state.activeExecutionId !== null || state.preparing;
  return {
    id: record.id,
    name: record.name,
    kind: targetKindOf(record.id),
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
    allowedConnectionIds: state.allowedConnectionIds,
    icon: record.icon ?? null,
    groupId: record.groupId ?? null,
    favorite: record.favorite ?? false,
    archived: record.archived ?? false,
    createdAt: record.createdAt,
  };
}
