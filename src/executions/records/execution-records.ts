import type { AgentContext } from '../../contracts/agents/agent-context.js';
import { conflict } from '../../contracts/agents/refusals.js';
import type { ExecutionOutputSchema } from '../../contracts/executions/execution.js';
import type { ExecutionPageSchema, ExecutionTextSchema } from '../../contracts/executions/execution-history.js';
import type { ExecutionListSchema } from '../../contracts/executions/execution-list.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { UuidSchema } from '../../contracts/identifiers.js';
import { Refusal } from '../../contracts/operation.js';
import { type AgentFolder, executionIds, RecordDigests, recordPath } from '../../formats/execution-files.js';
import { type ExecutionSnapshot, readSnapshot, storedSnapshot } from '../../formats/execution-snapshot.js';
import { forgetUnheard, keepUnheard } from '../../formats/unheard-words.js';
import { sweepStaged } from '../../kernel/atomic-file.js';
import { compareTexts } from '../../kernel/collation.js';
import { sha256 } from '../../kernel/json.js';
import { managedPath } from '../../kernel/managed-path.js';
import { listPage, textPage } from '../../kernel/pages.js';
import { textFile } from '../../kernel/text-file.js';
import { OUTPUT_PAGE_UNITS } from '../output-pages.js';
import { interruptedRecord } from './interrupted-record.js';
import {
  type AgentFolders,
  type ListedOutcome,
  listedOutcome,
  readRecord,
  readShownRecord,
  writeExecutionFile,
  writeRecord,
} from './record-file.js';
import { RecordFinder } from './record-finder.js';
import { snapshotText } from './snapshot-text.js';

export interface ExecutionRecordsOptions {
  readonly agents: AgentFolders;
  /** Whether an execution runs. A record that says "running" of any other was interrupted. */
  readonly isLive: (executionId: string) => boolean;
  /** The keys of model providers that the host holds at the moment. */
  readonly credentials: Readonly<Record<string, string | undefined>>;
}

/** What executions leave behind: a folder for each among its agent's files, for as long as the agent exists. */
export class ExecutionRecords {
  readonly #agents: AgentFolders;
  readonly #finder: RecordFinder;
  readonly #outcomes = new RecordDigests(listedOutcome);

  constructor(private readonly options: ExecutionRecordsOptions) {
    this.#agents = options.agents;
    this.#finder = new RecordFinder(options.agents);
  }

  /** Writes down what an execution is told. Without that, nothing may run. */
  async prepare(record: ExecutionRecordSchema, context: AgentContext, prompt: string): Promise<void> {
    const { outcome } = record;
    const snapshot = snapshotText(context, prompt, this.secretsOf(context));
    await this.#agents.access(context.id, {}, async (agent) => {
      if (agent.directory !== context.cwd) throw conflict('Execution workspace changed.');
      await writeRecord(agent, record);
      await Promise.all([
        storedSnapshot(agent.directory, snapshot).then((stored) =>
          writeExecutionFile(agent, outcome.id, 'snapshot.json', stored),
        ),
        context.sessionId &&
          keepUnheard(agent.directory, context.sessionId, { executionId: outcome.id, words: [prompt] }),
      ]);
      const prepared = { ...outcome, evidencePersistence: 'saved' as const };
      await writeRecord(agent, { ...record, snapshotReady: true, outcome: prepared });
    });
    this.#finder.note(outcome.id, context.id);
  }

  /** Replaces the record. `current` is asked only when its turn has come, so that the newest state is written. */
  async save(agentId: string, current: () => ExecutionRecordSchema): Promise<void> {
    await this.#agents.access(agentId, {}, async (agent) => {
      const record = current();
      if (agent.directory !== record.outcome.agentDirectory) {
        throw conflict('Execution belongs to a different workspace.');
      }
      await writeRecord(agent, record);
    });
  }

  /** Keeps what the user has said until the conversation has it; nothing when it has all. */
  async keepWords({ id, sessionId }: AgentContext, executionId: string, words: readonly string[]): Promise<void> {
    if (sessionId === undefined) return;
    await this.#agents.access(id, {}, ({ directory }) =>
      words.length > 0
        ? keepUnheard(directory, sessionId, { executionId, words })
        : forgetUnheard(directory, sessionId, executionId),
    );
  }

  /** The record as readers see it. It is shared: nobody may change it. */
  async find(executionId: string, read = readRecord): Promise<ExecutionRecordSchema> {
    if (!UuidSchema.safeParse(executionId).success) throw notFound('Execution record was not found.');
    const record = await this.#finder.find(executionId, read);
    if (!record) throw notFound('Execution record was not found in the selected workspace.');
    return this.normalize(record);
  }

  /** `find` for whoever asks what the execution has to show: the trace of one that has written no file is left out. */
  findShown(executionId: string): Promise<ExecutionRecordSchema> {
    return this.find(executionId, readShownRecord);
  }

  /** `find` for a task that already has the agent's files to itself; undefined when there is no record. */
  async read(agent: AgentFolder, executionId: string): Promise<ExecutionRecordSchema | undefined> {
    const record = await readRecord(agent, executionId);
    if (!record) return undefined;
    if (this.#wasInterrupted(record.outcome)) await sweepStaged(recordPath(agent.directory, executionId));
    return this.normalize(record);
  }

  async list({ agentId, offset }: ExecutionListSchema): Promise<ExecutionPageSchema> {
    const lists =
      agentId === undefined
        ? await Promise.all((await this.#agents.list()).map(({ id }) => this.#listOf(id).catch(asUnreadable(id))))
        : [await this.#listOf(agentId)];
    const outcomes = lists.flatMap(({ readable }) => readable);
    outcomes.sort((left, right) => compareTexts(right.startedAt, left.startedAt) || compareTexts(left.id, right.id));
    const { items, ...page } = listPage(outcomes, { offset, limit: 5 }, (outcome) => ({
      id: outcome.id,
      agentId: outcome.target.id,
      status: this.#wasInterrupted(outcome) ? ('failed' as const) : outcome.status,
      startedAt: outcome.startedAt,
      endedAt: outcome.endedAt,
      sessionId: outcome.sessionId ?? null,
    }));
    return { executions: items, ...page, incomplete: lists.reduce((sum, { unreadable }) => sum + unreadable, 0) };
  }

  /** One page of the answer. Its cursors hold across restarts, as long as the answer stays the same. */
  async output({ executionId, cursor }: ExecutionOutputSchema): Promise<ExecutionTextSchema> {
    const { text, truncated, outcome } = await this.find(executionId);
    const identity = `stored:${sha256(`${executionId}:${text}`)}:`;
    const offset = cursor?.startsWith(identity) ? cursor.slice(identity.length) : '';
    if (cursor !== undefined && !/^\d+$/.test(offset)) {
      throw conflict('Persisted output cursor is stale or belongs to another execution.');
    }
    const page = textPage(text, Number(offset), { units: OUTPUT_PAGE_UNITS });
    return {
      executionId,
      status: outcome.status,
      text: page.content,
      nextCursor: page.nextOffset === null ? null : identity + page.nextOffset,
      complete: page.complete,
      truncated,
      totalBytes: Buffer.byteLength(text),
    };
  }

  /** What the execution was told, or null when that cannot be read for any reason. */
  async readSnapshot(executionId: string): Promise<ExecutionSnapshot | null> {
    try {
      const { outcome } = await this.find(executionId);
      const read = ({ directory }: AgentFolder) => readSnapshot(directory, executionId);
      return (await this.#agents.access(outcome.target.id, {}, read)) ?? null;
    } catch {
      return null;
    }
  }

  /** The note of an earlier release that it could not restore the conversation and began a new one. */
  async sessionRecovery({ id, cwd, sessionId }: AgentContext): Promise<unknown> {
    if (!UuidSchema.safeParse(sessionId).success) return null;
    return this.#agents.access(id, {}, async ({ directory }) => {
      if (directory !== cwd) throw conflict('Session workspace changed.');
      const text = await textFile(await managedPath(directory, `.ruravo/session-events/${sessionId}.json`), 32_768);
      return text === null ? null : JSON.parse(text);
    });
  }

  normalize(record: ExecutionRecordSchema): ExecutionRecordSchema {
    return this.#wasInterrupted(record.outcome) ? interruptedRecord(record) : record;
  }

  /** What must not appear in the evidence of an execution. */
  secretsOf({ skillEnv = {} }: Pick<AgentContext, 'skillEnv'>): string[] {
    const secrets = [...Object.values(this.options.credentials), ...Object.values(skillEnv)];
    return secrets.filter((secret) => secret !== undefined);
  }

  /** Whether the execution runs at this moment. */
  isLive(executionId: string): boolean {
    return this.options.isLive(executionId);
  }

  #wasInterrupted({ id, status }: Pick<ExecutionRecordSchema['outcome'], 'id' | 'status'>): boolean {
    return status === 'running' && !this.isLive(id);
  }

  async #listOf(agentId: string): Promise<{ readable: ListedOutcome[]; unreadable: number }> {
    const agent = await this.#agents.access(agentId, {}, (agent) => agent);
    const ids = await executionIds(agent.directory);
    const readable = await this.#outcomes.of(agent, ids);
    return { readable, unreadable: ids.length - readable.length };
  }
}

/** An agent whose folder is gone keeps nobody from the executions of the others. */
const asUnreadable = (agentId: string) => (error: unknown) => {
  console.error(`The executions of ${agentId} cannot be listed:`, String(error));
  return { readable: [], unreadable: 1 };
};

const notFound = (detail: string) => new Refusal('AGENT_NOT_FOUND', detail);
