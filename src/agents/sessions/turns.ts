import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ExecutionRecordSchema, RECOVERY_MARKER } from '../../contracts/executions/execution-record.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import {
  type AgentFolder,
  EXECUTIONS,
  executionIds,
  RecordDigests,
  type RecordHead,
} from '../../formats/execution-files.js';
import { isStaged } from '../../kernel/atomic-file.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';

/** The records that executions leave among their agent's files. */
export interface StoredExecutions {
  /** Undefined when there is no record. It must not wait for the agent's files: whoever asks may have them. */
  read(agent: AgentFolder, executionId: string): Promise<ExecutionRecordSchema | undefined>;
  isLive(executionId: string): boolean;
}

/** An execution as its conversation knows it. */
export interface Turn {
  readonly executionId: string;
  readonly sessionId: string;
  /** When the execution began. */
  readonly at: string;
  readonly status: ExecutionRecordSchema['outcome']['status'];
  /** The accounts that the user chose for the execution. */
  readonly connectionIds?: readonly string[];
  /** The accounts whose data the execution has seen. Absent without any. */
  readonly connectionSources?: ExecutionRecordSchema['connectionSources'];
  readonly hasHeardOfAccounts?: true;
  /** Working files can hold what the execution knew. */
  readonly hasWritten?: true;
  /** Finds the answer in conversations that don't note whose message is whose. Absent until the answer is complete. */
  readonly textHash?: string;
  /** What an unfinished creation of an agent has already done. */
  readonly recovery?: string;
  /** The record does not tell how the execution ended, and still may. */
  readonly isOpen?: true;
}

export interface AgentTurns {
  /** The turns from the first to the last. */
  readonly turns: readonly Turn[];
  /** Whether the conversation of every execution is known. */
  readonly complete: boolean;
}

/** The turns of all conversations. */
export class Turns {
  readonly #digests: RecordDigests<Turn>;

  constructor(private readonly records: StoredExecutions) {
    this.#digests = new RecordDigests((agent, id, head) => this.#read(agent, id, head), this.holds);
  }

  /** The turns of all executions of the agent. */
  async all(agent: AgentFolder): Promise<AgentTurns> {
    const ids = await executionIds(agent.directory);
    const turns = await this.of(agent, ids);
    const known = new Set(turns.map(({ executionId }) => executionId));
    const others = ids.filter((id) => !known.has(id)).map((id) => wasBegun(agent, id));
    return { turns, complete: !(await Promise.all(others)).includes(true) };
  }

  /** The turns of some executions, from the first to the last. One without a readable record has none. */
  async of(agent: AgentFolder, executionIds: readonly string[]): Promise<readonly Turn[]> {
    const turns = await this.#digests.of(agent, executionIds);
    return turns.sort(
      (left, right) =>
        Number(left.at > right.at) - Number(left.at < right.at) || compareTexts(left.executionId, right.executionId),
    );
  }

  /** Whether turns that were asked for before are what they were. Only those without an end are looked at. */
  async areSame(agent: AgentFolder, turns: readonly Turn[]): Promise<boolean> {
    const open = turns.filter(({ isOpen }) => isOpen);
    const now = await this.of(
      agent,
      open.map(({ executionId }) => executionId),
    );
    return now.length === open.length && now.every((turn) => open.includes(turn));
  }

  /** False when the execution has ended without a word in its record. */
  readonly holds = ({ status, executionId }: Turn): boolean => status !== 'running' || this.records.isLive(executionId);

  /** All that is known of an execution; undefined when it cannot be read, which costs its conversation nothing else. */
  async recordOf(agent: AgentFolder, { executionId }: Turn): Promise<ExecutionRecordSchema | undefined> {
    return this.records.read(agent, executionId).catch(() => undefined); // who asks for the execution learns why
  }

  async #read(agent: AgentFolder, executionId: string, head: RecordHead): Promise<Turn | undefined> {
    const wasInterrupted = head.outcome.status === 'running' && !this.records.isLive(executionId);
    const record = wasInterrupted ? await this.records.read(agent, executionId) : head;
    const turn = record && turnOf(executionId, record);
    return turn && head.outcome.status === 'running' ? { ...turn, isOpen: true } : turn;
  }
}

/** A process that is killed at the right moment leaves an empty folder. */
async function wasBegun({ directory }: AgentFolder, executionId: string): Promise<boolean> {
  const names = await readdir(join(directory, EXECUTIONS, executionId)).catch(() => [executionId]); // nobody can say
  return !names.every(isStaged);
}

const writers = /^(?:write|edit|bash|powershell|codemode)$/;

function turnOf(
  executionId: string,
  { outcome, text, connectionSources, hasHeardOfAccounts, tools, toolsTruncated }: Omit<RecordHead, 'version'>,
): Turn | undefined {
  const { sessionId, startedAt, status, target, explicitConnectionIds, selectedConnectionIds } = outcome;
  if (sessionId === undefined || !UuidSchema.safeParse(sessionId).success) return undefined;
  const connectionIds = explicitConnectionIds ?? selectedConnectionIds;
  const summary = target.id === 'create-agent' && status !== 'succeeded' ? text.indexOf(`**${RECOVERY_MARKER}**`) : -1;
  return {
    executionId,
    sessionId,
    at: startedAt,
    status,
    ...(connectionIds && { connectionIds }),
    ...(connectionSources?.length && { connectionSources }),
    ...(hasHeardOfAccounts && { hasHeardOfAccounts }),
    ...((toolsTruncated || tools.some(({ name }) => writers.test(name))) && { hasWritten: true }),
    ...(status !== 'running' && { textHash: sha256(text) }),
    ...(summary >= 0 && { recovery: text.slice(summary) }),
  };
}
