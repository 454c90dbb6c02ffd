import type { CacheRuntimeStateSchema } from '../contracts/cache.js';
import {
  type StartRequest,
  type WorkerEvent,
  WorkerEventSchema,
  type WorkerRequest,
} from '../contracts/worker-messages.js';
import type { WorkerHandle } from './worker-handle.js';

interface Worker {
  readonly handle: WorkerHandle;
  /** What it was last told to run. */
  executionId?: string;
  /** The agent whose files it last worked with. */
  directory?: string;
  /** What it last said of the prompt cache. */
  cache?: CacheRuntimeStateSchema;
  /** It was started with credentials that have changed since. */
  outdated?: boolean;
  /** It has sent nonsense; one line in the log is enough. */
  garbled?: boolean;
}

export interface WorkerListener {
  heard(targetId: string, event: WorkerEvent): void;
  /** The worker ended by itself. It may have finished this execution before. */
  ended(executionId: string): void;
  /** No worker holds the conversation of this agent directory any more. */
  released(directory: string): void;
}

/** One worker for each target, kept from one execution to the next. A worker that was let go is no longer heard. */
export class WorkerPool {
  readonly #workers = new Map<string, Worker>();

  constructor(
    private readonly fork: () => WorkerHandle,
    private readonly listener: WorkerListener,
  ) {}

  /** Throws when no worker can be started, or when it cannot hear. */
  start(request: StartRequest): void {
    const targetId = request.target.id;
    if (this.#workers.get(targetId)?.outdated) this.#kill(targetId);
    const worker = this.#workers.get(targetId) ?? this.#begin(targetId);
    worker.executionId = request.executionId;
    worker.directory = request.agentContext?.cwd ?? worker.directory;
    worker.handle.send(request);
  }

  /** Tells whether the message could be sent. */
  send(targetId: string, request: WorkerRequest): boolean {
    try {
      const worker = this.#workers.get(targetId);
      worker?.handle.send(request);
      return worker !== undefined;
    } catch {
      return false; // it has closed its channel: the end of its process is about to be reported
    }
  }

  has(targetId: string): boolean {
    return this.#workers.has(targetId);
  }

  directoryOf(targetId: string): string | undefined {
    return this.#workers.get(targetId)?.directory;
  }

  cacheOf(targetId: string): CacheRuntimeStateSchema | undefined {
    return this.#workers.get(targetId)?.cache;
  }

  noteCache(targetId: string, cache: CacheRuntimeStateSchema | undefined): void {
    const worker = this.#workers.get(targetId);
    if (worker) worker.cache = cache;
  }

  /** Ends the worker of a target, if it has one, and its hold on the conversation. */
  drop(targetId: string): void {
    const directory = this.#kill(targetId)?.directory;
    if (directory !== undefined) this.listener.released(directory);
  }

  /** Each worker is replaced when its target runs again; what runs now goes on. */
  outdateAll(): void {
    for (const worker of this.#workers.values()) worker.outdated = true;
  }

  stopCacheWarming(): void {
    for (const targetId of [...this.#workers.keys()]) {
      if (!this.send(targetId, { type: 'cache_stop' })) this.drop(targetId);
    }
  }

  killAll(): void {
    for (const targetId of [...this.#workers.keys()]) this.#kill(targetId);
  }

  #kill(targetId: string): Worker | undefined {
    const worker = this.#workers.get(targetId);
    this.#workers.delete(targetId); // first, so that its exit is nobody's failure
    worker?.handle.kill();
    return worker;
  }

  #begin(targetId: string): Worker {
    const worker: Worker = { handle: this.fork() };
    this.#workers.set(targetId, worker);
    const isCurrent = () => this.#workers.get(targetId) === worker;
    worker.handle.onEvent((message) => {
      if (!isCurrent()) return;
      const { data: event, error } = WorkerEventSchema.safeParse(message);
      if (event) return this.listener.heard(targetId, event);
      if (!worker.garbled) console.error(`The worker of ${targetId} sent something that is no event:`, error.issues);
      worker.garbled = true;
    });
    worker.handle.onExit(() => {
      if (!isCurrent()) return;
      this.drop(targetId);
      if (worker.executionId !== undefined) this.listener.ended(worker.executionId);
    });
    return worker;
  }
}
