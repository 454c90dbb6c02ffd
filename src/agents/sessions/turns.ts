import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ExecutionRecordSchema, RECOVERY_MARKER } from '../../contracts/execution-record.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { isMissing } from '../../kernel/errors.js';
import { sha256 } from '../../kernel/json.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { managedPath } from '../../kernel/managed-path.js';
import { fileStamp, readBeginning, readRegularFile } from '../../kernel/regular-file.js';

export interface AgentFolder {
  readonly id: string;
  readonly directory: string;
}

/** The records that executions leave among their agent's files. */
export interface StoredExecutions {
  /** Undefined when there is none. It must not wait for the agent's files: whoever asks may have them. */
  read(agent: AgentFolder, executionId: string): Promise<ExecutionRecordSchema | undefined>;
}

/** An execution as its conversation knows it. */
export interface Turn {
  readonly executionId: string;
  readonly sessionId: string;
  /** When it began. */
  readonly at: string;
  readonly status: ExecutionRecordSchema['outcome']['status'];
  /** The accounts that the user chose for it. */
  readonly connectionIds?: readonly string[];
  /** Finds its answer in conversations that don't note whose message is whose. */
  readonly textHash: string;
  /** What an unfinished creation of an agent has already done. */
  readonly recovery?: string;
}

export interface AgentTurns {
  /** From the first to the last. */
  readonly turns: readonly Turn[];
  /** Whether the conversation of every execution is known. */
  readonly complete: boolean;
}

export const EXECUTIONS = '.ruravo/executions';
const MAX_RECORD_BYTES = 16 * 2 ** 20;
/** What it begins with, at the end of a record, is most of it. No list needs that, so mostly it is not even read. */
const TRACE = ',"analysis":{';
const MOSTLY_ENOUGH_BYTES = 2 ** 15;
const READ_AT_ONCE = 32;

interface Known {
  readonly stamp?: string | undefined;
  readonly turn?: Turn | undefined;
}

/** The turns of all conversations. Each record is read once; then a look at its entry tells whether it has changed. */
export class Turns {
  readonly #known = new Map<string, Map<string, Known>>();
  readonly #looking = new KeyedQueue();

  constructor(private readonly records: StoredExecutions) {}

  /** Those of all executions of the agent. */
  async all(agent: AgentFolder): Promise<AgentTurns> {
    const ids = await executionIds(agent.directory);
    const turns = await this.of(agent, ids);
    return { turns, complete: turns.length === ids.length };
  }

  /** Those of some executions, from the first to the last. One without a readable record has none. */
  of(agent: AgentFolder, executionIds: readonly string[]): Promise<readonly Turn[]> {
    return this.#looking.run(agent.directory, async () => {
      const known = this.#known.get(agent.directory) ?? new Map<string, Known>();
      this.#known.set(agent.directory, known);
      const isCurrent = async (id: string) => {
        const before = known.get(id);
        if (!before || before.turn?.status === 'running') return false;
        return before.stamp === (await fileStamp(recordPath(agent, id)));
      };
      const current = await Promise.all(executionIds.map(isCurrent));
      const changed = executionIds.filter((_, index) => !current[index]);
      for (let start = 0; start < changed.length; start += READ_AT_ONCE) {
        const reads = changed
          .slice(start, start + READ_AT_ONCE)
          .map(async (id) => known.set(id, await this.#read(agent, id)));
        await Promise.all(reads);
      }
      return executionIds
        .flatMap((id) => known.get(id)?.turn ?? [])
        .sort((left, right) => compare(left.at, right.at) || compare(left.executionId, right.executionId));
    });
  }

  /** All that is known of an execution; undefined when it cannot be read, which costs its conversation nothing else. */
  async recordOf(agent: AgentFolder, { executionId }: Turn): Promise<ExecutionRecordSchema | undefined> {
    return this.records.read(agent, executionId).catch(() => undefined); // who asks for the execution learns why
  }

  async #read(agent: AgentFolder, executionId: string): Promise<Known> {
    try {
      const path = recordPath(agent, executionId);
      const beginning = await readBeginning(path, MOSTLY_ENOUGH_BYTES);
      const file = beginning?.bytes.includes(TRACE) ? beginning : await readRegularFile(path, MAX_RECORD_BYTES);
      const stored = file && withoutTrace(file.bytes);
      // Only their owner can tell a running execution from one that was interrupted.
      const record = stored?.outcome.status === 'running' ? await this.records.read(agent, executionId) : stored;
      return { stamp: file?.stamp, turn: record && turnOf(executionId, record) };
    } catch {
      return {}; // as above
    }
  }
}

type TurnRecord = Pick<ExecutionRecordSchema, 'outcome' | 'text'>;

function withoutTrace(record: Buffer): TurnRecord {
  const end = record.indexOf(TRACE);
  return JSON.parse(end < 0 ? record.toString('utf8') : `${record.toString('utf8', 0, end)}}`);
}

function turnOf(executionId: string, { outcome, text }: TurnRecord): Turn | undefined {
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
    textHash: sha256(text),
    ...(summary >= 0 && { recovery: text.slice(summary) }),
  };
}

const recordPath = ({ directory }: AgentFolder, executionId: string): string =>
  join(directory, EXECUTIONS, executionId, 'record.json');

async function executionIds(directory: string): Promise<string[]> {
  const names = await readdir(await managedPath(directory, EXECUTIONS)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return names.filter((name) => UuidSchema.safeParse(name).success);
}

export const compare = (left: string, right: string): number => (left < right ? -1 : left > right ? 1 : 0);
