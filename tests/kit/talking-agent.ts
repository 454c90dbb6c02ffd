import { randomUUID } from 'node:crypto';
import { mkdir, mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Tool } from '@ulmira/pi-runtime';
import { SessionManager } from '@ulmira/pi-runtime/session';
import { onTestFinished } from 'vitest';
import {
  type ScriptedAnswer,
  says,
  scriptedSession,
} from '../../packages/pi-runtime/src/agent/scripted-session.fixture.js';
import { Marks } from '../../src/agents/marks.js';
import { AgentSessions } from '../../src/agents/sessions/agent-sessions.js';
import type { AgentStore } from '../../src/agents/store/agent-store.js';
import type { AgentRecordSchema } from '../../src/contracts/agents/agent.js';
import type { AgentContext } from '../../src/contracts/agents/agent-context.js';
import type { TranscriptPieceSchema } from '../../src/contracts/agents/sessions.js';
import { emptyAnalysis } from '../../src/contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../src/contracts/executions/execution-record.js';
import type { WorkerEvent } from '../../src/contracts/executions/worker-messages.js';
import { ExecutionRecords } from '../../src/executions/records/execution-records.js';
import { agentContext } from '../../src/executions/scripted-worker.fixture.js';
import { SerialQueue } from '../../src/kernel/serial-queue.js';
import { ActiveExecution } from '../../src/worker/active-execution.js';
import { ConversationRecorder } from '../../src/worker/conversation-recorder.js';
import { prepareExecutionPrompt } from '../../src/worker/prompt/execution-prompt.js';
import { SessionEvents } from '../../src/worker/session-events.js';

type Outcome = ExecutionRecordSchema['outcome'];

export interface TurnOptions extends Partial<Outcome> {
  readonly tools?: readonly Tool[];
  readonly context?: Partial<AgentContext>;
  /** What the host has heard of the answer, when the conversation has less. */
  readonly text?: string;
  /** The worker died before it read its task. */
  readonly unheard?: boolean;
}

/**
 * An agent in a folder of its own, whose conversations come about as in real life: the model runtime writes them, the
 * worker puts its notes between, and the host keeps the records. Only the model follows a script.
 */
export class TalkingAgent {
  /** The clock of everything that is written. Each turn takes a minute. */
  now = Date.parse('2030-01-01T00:00:00.000Z');
  isBusy = false;
  /** The executions that still run. */
  readonly live = new Set<string>();
  readonly records: ExecutionRecords;
  sessions: AgentSessions;
  readonly #agents: Pick<AgentStore, 'get' | 'access' | 'list'>;

  private constructor(
    readonly id: string,
    readonly directory: string,
  ) {
    const agent = { id, directory } as AgentRecordSchema;
    const queue = new SerialQueue();
    const commit = async () => agent;
    this.#agents = {
      list: async () => [agent],
      get: async () => agent,
      access: (_id, _rules, task) => queue.run(() => task(agent, commit)),
    };
    this.records = new ExecutionRecords({ agents: this.#agents, credentials: {}, isLive: (id) => this.live.has(id) });
    this.sessions = this.restart();
  }

  /** An agent that is gone when the test ends. */
  static async create(id = 'writer'): Promise<TalkingAgent> {
    const directory = await mkdtemp(join(tmpdir(), 'talking-'));
    onTestFinished(() => rm(directory, { recursive: true, force: true }));
    for (const folder of ['sessions', 'executions']) {
      await mkdir(join(directory, '.ruravo', folder), { recursive: true });
    }
    return new TalkingAgent(id, directory);
  }

  /** Everything that is not in a file is forgotten. */
  restart(): AgentSessions {
    this.sessions = new AgentSessions(this.#agents, this.records, new Marks(() => this.isBusy), () => this.now);
    return this.sessions;
  }

  path(...names: string[]): string {
    return join(this.directory, '.ruravo', ...names);
  }

  conversation(sessionId: string): SessionManager {
    return SessionManager.create(this.directory, this.path('sessions'), { id: sessionId });
  }

  /** Runs an execution in a conversation, and gives its id. Without answers, its worker dies while the model thinks. */
  async turn(sessionId: string, prompt: string, answers: (string | ScriptedAnswer)[], options: TurnOptions = {}) {
    const { tools = [], context: changes, text, unheard = false, ...outcome } = options;
    const context = agentContext({ id: this.id, cwd: this.directory, sessionId, ...changes });
    const record = this.#record(sessionId, outcome);
    const { id: executionId } = record.outcome;
    await this.records.prepare({ ...record, outcome: { ...record.outcome, status: 'running' } }, context, prompt);
    if (!unheard) {
      const manager = this.conversation(sessionId);
      const execution = new ActiveExecution(executionId, (event) => note(record, event), { all: new Set() });
      const { session } = scriptedSession(
        answers.map((answer) => (typeof answer === 'string' ? says(answer) : answer)),
        { manager, tools },
      );
      session.subscribe(new SessionEvents(() => execution, session, this.directory).receive);
      const sent = prepareExecutionPrompt(manager, prompt, context, executionId);
      execution.trace('context', 'Effective instructions and conversation', { prompt: sent });
      execution.recorder = new ConversationRecorder(execution, prompt, manager);
      if (answers.length > 0) await session.prompt(sent);
      else {
        const message = { role: 'user' as const, content: sent, timestamp: this.now };
        execution.recorder.end(message);
        manager.append({ type: 'message', message });
      }
      session.dispose();
    }
    record.text = text ?? record.text;
    await this.records.save(this.id, () => record);
    if (!unheard) await this.records.keepWords(context, executionId, []);
    this.now += 60_000;
    return executionId;
  }

  /** The selected conversation as the window puts it together. */
  async read(): Promise<{ messages: TranscriptPieceSchema[]; revision: string; incomplete: boolean; pieces: number }> {
    const messages: TranscriptPieceSchema[] = [];
    let pieces = 0;
    let expectedRevision: string | undefined;
    for (let offset: number | null = 0; ; ) {
      const page = await this.sessions.read({ agentId: this.id, offset, expectedRevision });
      for (const piece of page.messages) {
        pieces++;
        const last = messages.at(-1);
        if (last?.id !== piece.id) messages.push({ ...piece });
        else Object.assign(last, { text: last.text + piece.text, thinking: (last.thinking ?? '') + piece.thinking });
      }
      expectedRevision = page.revision;
      offset = page.nextOffset;
      if (offset === null) return { messages, revision: page.revision, incomplete: page.incomplete, pieces };
    }
  }

  #record(sessionId: string, outcome: Partial<Outcome>): ExecutionRecordSchema {
    const at = new Date(this.now).toISOString();
    return {
      version: 1,
      outcome: {
        id: randomUUID(),
        target: { id: this.id, name: this.id, kind: 'agent' },
        status: 'succeeded',
        effective: { tier: 'low', provider: 'openai', model: 'scripted', thinkingLevel: 'off' },
        startedAt: at,
        endedAt: at,
        durationMs: 0,
        progress: '',
        outputPreview: '',
        outputBytes: 0,
        outputComplete: true,
        failure: null,
        sessionId,
        agentDirectory: this.directory,
        ...outcome,
      },
      text: '',
      truncated: false,
      tools: [],
      toolsTruncated: false,
      snapshotReady: true,
      analysis: emptyAnalysis(),
    };
  }
}

/** What the host keeps of the worker's events. */
function note(record: ExecutionRecordSchema, event: WorkerEvent): void {
  if (event.type === 'text') record.text += event.delta;
  if (event.type === 'trace') record.analysis?.events.push(event.event);
}
