import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { type ExecutionRecordSchema, RECOVERY_MARKER } from '../../contracts/execution-record.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { isMissing } from '../../kernel/errors.js';
import { sha256 } from '../../kernel/json.js';
import { KeyedQueue } from '../../kernel/keyed-queue.js';
import { managedPath } from '../../kernel/managed-path.js';
import { fileStamp, readRegularFile } from '../../kernel/regular-file.js';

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
const READ_AT_ONCE = 16;

type Known = { readonly stamp: string | undefined; readonly turn: Turn | undefined };

/** The turns of all conversations. Each record is read once; then a look at its entry tells whether it has changed. */
export class Turns {
  readonly #known = new Map<string, ReadonlyMap<string, Known>>();
  readonly #looking = new KeyedQueue();

  constructor(private readonly records: StoredExecutions) {}

  of(agent: AgentFolder): Promise<AgentTurns> {
    return this.#looking.run(agent.directory, async () => {
      const ids = await executionIds(agent.directory);
      const before = this.#known.get(agent.directory);
      const current = new Map<string, Known>();
      for (let start = 0; start < ids.length; start += READ_AT_ONCE) {
        const some = ids.slice(start, start + READ_AT_ONCE);
        const looked = some.map(async (id) => [id, await this.#look(agent, id, before?.get(id))] as const);
        for (const [id, known] of await Promise.all(looked)) current.set(id, known);
      }
      this.#known.set(agent.directory, current);
      const turns = [...current.values()].flatMap(({ turn }) => turn ?? []);
      turns.sort((left, right) => compare(left.at, right.at) || compare(left.executionId, right.executionId));
      return { turns, complete: turns.length === current.size };
    });
  }

  async #look(agent: AgentFolder, executionId: string, before: Known | undefined): Promise<Known> {
    const path = join(agent.directory, EXECUTIONS, executionId, 'record.json');
    const stamp = await fileStamp(path);
    if (before && before.stamp === stamp && before.turn?.status !== 'running') return before;
    try {
      const record = await this.#read(agent, executionId, path);
      return { stamp, turn: record && turnOf(executionId, record) };
    } catch {
      return { stamp, turn: undefined }; // told by `complete`; who asks for the execution itself learns what is wrong
    }
  }

  /** The trace, at the end of a record, is most of it. Nothing here needs it, so it is not even parsed. */
  async #read(agent: AgentFolder, executionId: string, path: string): Promise<TurnRecord | undefined> {
    const file = await readRegularFile(path, MAX_RECORD_BYTES);
    if (!file) return undefined;
    const trace = file.bytes.indexOf(',"analysis":{');
    const text = trace < 0 ? file.bytes.toString('utf8') : `${file.bytes.toString('utf8', 0, trace)}}`;
    const record: TurnRecord = JSON.parse(text);
    // Only their owner can tell a running execution from one that was interrupted.
    return record.outcome.status === 'running' ? this.records.read(agent, executionId) : record;
  }
}

type TurnRecord = Pick<ExecutionRecordSchema, 'outcome' | 'text'>;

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

async function executionIds(directory: string): Promise<string[]> {
  const names = await readdir(await managedPath(directory, EXECUTIONS)).catch((error) => {
    if (isMissing(error)) return [];
    throw error;
  });
  return names.filter((name) => UuidSchema.safeParse(name).success);
}

export const compare = (left: string, right: string): number => (left < right ? -1 : left > right ? 1 : 0);
