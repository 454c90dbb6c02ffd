import { randomUUID } from 'node:crypto';
import type { AgentContext } from '../contracts/agents/agent-context.js';
import { type AnalysisSchema, emptyAnalysis, type TraceEventSchema } from '../contracts/executions/analysis.js';
import type { ChatFileSchema, ChatImageSchema } from '../contracts/executions/attachments.js';
import type { ChatTargetSchema } from '../contracts/executions/execution.js';
import type { ExecutionMessageSchema, MessageReceiptSchema } from '../contracts/executions/execution-message.js';
import type { ExecutionOutcomeSchema, HandoffSchema } from '../contracts/executions/execution-outcome.js';
import { MAX_TEXT_BYTES } from '../contracts/executions/execution-record.js';
import type { ToolEvidenceSchema } from '../contracts/executions/tool-evidence.js';
import type { ErrorCode } from '../contracts/failure.js';
import { type CacheSettingsSchema, defaultCacheSettings } from '../contracts/models/cache.js';
import { safeEvidence } from '../kernel/redaction.js';
import { cutText } from '../kernel/text.js';
import { PendingWork } from './pending-work.js';
import type { ExecutionEvidence } from './records/execution-evidence.js';

/** A longer timer would fire at once. */
const MAX_TIMER_MS = 2 ** 31 - 1;

/** What to run, and for whom. */
export interface ExecutionRequest {
  readonly target: ChatTargetSchema;
  readonly prompt: string;
  readonly profile: ExecutionOutcomeSchema['effective'];
  /** Absent for the application's own runs, which leave no evidence. */
  readonly context?: AgentContext;
  /** A turn of the conversation, which is the default, or a run of the agent's saved task. */
  readonly intent?: 'conversation' | 'activation';
  /** The session that the caller means to continue; null when it knows of none. */
  readonly expectedSessionId?: string | null;
  readonly images?: readonly ChatImageSchema[];
  readonly files?: readonly ChatFileSchema[];
  /** How much of the answer is kept, where the application itself needs all of it. */
  readonly maxTextBytes?: number;
  /** Ends the execution sooner than the user's own limit for all of them. */
  readonly timeoutMs?: number;
}

export interface ExecutionFailure {
  code: ErrorCode;
  message: string;
}
export interface Ending {
  readonly status: 'succeeded' | 'failed' | 'cancelled';
  readonly failure: ExecutionFailure | null;
}

interface Place {
  readonly workspaceDirectory?: string;
  readonly outputDirectory?: string;
}

/** One run, from its begin to its end. Running agents' requests are judged by what stands here. */
export class Execution {
  readonly id = randomUUID();
  readonly target: ChatTargetSchema;
  readonly prompt: string;
  readonly intent: 'conversation' | 'activation';
  readonly profile: ExecutionOutcomeSchema['effective'];
  readonly cache: CacheSettingsSchema;
  readonly images: ChatImageSchema[] | undefined;
  readonly files: ChatFileSchema[] | undefined;
  /** The execution's own copy; `connectionSources` grows while it reads connected data. */
  readonly agentContext: AgentContext | undefined;
  readonly workspaceDirectory: string | undefined;
  readonly outputDirectory: string | undefined;

  readonly startedMs = Date.now();
  readonly #begun = performance.now();
  status: ExecutionOutcomeSchema['status'] = 'running';
  failure: ExecutionFailure | null = null;
  endedMs: number | null = null;
  durationMs: number | null = null;
  progress = 'Starting…';
  text = '';
  truncated = false;
  readonly tools: ToolEvidenceSchema[] = [];
  toolsTruncated = false;
  readonly analysis: AnalysisSchema = emptyAnalysis();
  readonly messages = new Map<string, { input: ExecutionMessageSchema; receipt: MessageReceiptSchema }>();
  /** What the user has said and the conversation does not have yet. */
  readonly unheard: string[];
  handoff: HandoffSchema | undefined;
  /** What went wrong with the last result that the agent published or showed. */
  outputFailure: ExecutionFailure | null = null;

  /** Present when the execution leaves evidence. */
  evidence: ExecutionEvidence | undefined;
  readonly pending = new PendingWork();
  /** The operations that the agent waits for. */
  readonly calls = new Set<AbortController>();
  /** Why the worker was told to stop. The first reason stays. */
  stopping: 'cancelled' | 'time-limit' | 'evidence' | undefined;
  /** The end has begun: nothing more is taken from the worker. */
  ending = false;
  /** Requests for the prompt cache that are already counted. */
  readonly cacheUsage = new Set<string>();
  /** The answer that is being given, and what stood there when it began. */
  #answer: { readonly id: string; readonly before: Pick<Execution, 'text' | 'truncated'> } | undefined;
  readonly timeoutMs: number | undefined;
  readonly #maxTextBytes: number;
  readonly #timers: NodeJS.Timeout[] = [];
  readonly done: Promise<void>;
  readonly complete: () => void;

  constructor(request: ExecutionRequest, agentContext: AgentContext | undefined, place: Place) {
    this.target = request.target;
    this.prompt = request.prompt;
    this.unheard = [request.prompt];
    this.intent = request.intent ?? 'conversation';
    this.profile = request.profile;
    this.cache = structuredClone(request.profile.cache ?? defaultCacheSettings);
    this.images = request.images?.map((image) => ({ ...image }));
    this.files = request.files?.map((file) => ({ ...file }));
    this.timeoutMs = request.timeoutMs;
    this.#maxTextBytes = request.maxTextBytes ?? MAX_TEXT_BYTES;
    this.agentContext = agentContext;
    this.workspaceDirectory = place.workspaceDirectory;
    this.outputDirectory = place.outputDirectory;
    let complete = () => {};
    this.done = new Promise((resolve) => {
      complete = resolve;
    });
    this.complete = complete;
  }

  /** Whether the worker is still heard. */
  get isOpen(): boolean {
    return this.status === 'running' && !this.ending;
  }

  /** Whether what the agent asks for may still happen. */
  get isWorking(): boolean {
    return this.isOpen && !this.stopping;
  }

  /** What the user has said to the execution since it began. */
  get addedWords(): string[] {
    return [...this.messages.values()].map(({ input }) => input.text);
  }

  /** For how long the execution has run, whatever happened to the time of the computer. */
  get elapsedMs(): number {
    return Math.round(performance.now() - this.#begun);
  }

  /** Does something later, unless the execution has ended by then. */
  after(delayMs: number, task: () => void): void {
    this.#timers.push(setTimeout(task, Math.min(delayMs, MAX_TIMER_MS)).unref());
  }

  clearTimers(): void {
    for (const timer of this.#timers) clearTimeout(timer);
  }

  /** The conversation has a message of the user, whose end is cut off when it is long. */
  hear(text: string): void {
    const index = this.unheard.findIndex((words) => words.startsWith(text));
    if (index >= 0) this.unheard.splice(index, 1);
  }

  /** The agent begins to answer. An answer that was begun before broke off, and what it said counts no more. */
  beginAnswer(id: string): void {
    if (this.#answer?.id === id) Object.assign(this, this.#answer.before);
    this.#answer = { id, before: { text: this.text, truncated: this.truncated } };
  }

  /** Keeps the beginning of what is said, as much of it as there is room for. */
  append(delta: string): void {
    if (this.truncated) return; // a shorter character would fit after the one that did not
    const isFirst = this.text !== '' && this.text === this.#answer?.before.text;
    const added = isFirst && !this.text.endsWith('\n\n') ? `\n\n${delta}` : delta;
    const kept = cutText(added, { bytes: this.#maxTextBytes - Buffer.byteLength(this.text) });
    this.text += kept;
    if (kept.length < added.length) this.truncated = true;
  }

  /** An event that the host itself adds to the evidence. */
  trace(
    kind: TraceEventSchema['kind'],
    label: string,
    value: unknown,
    at = new Date().toISOString(),
  ): TraceEventSchema {
    return { kind, at, label, ...safeEvidence(value, this.evidence?.secrets()) };
  }
}
