import {
  type StartRequest,
  type WorkerEvent,
  WorkerEventSchema,
  type WorkerRequest,
} from '../../contracts/executions/worker-messages.js';
import type { CacheRuntimeStateSchema } from '../../contracts/models/cache.js';
import type { WorkerHandle } from './worker-handle.js';

/** Each idle worker takes some 60 MB, and hundreds of agents can work one after the other. */
const MAX_IDLE = 8;
/** Who comes back later waits half a second for a new one. It also gives back what a long task took. */
const IDLE_MS = 5 * 60_000;

interface Worker {
  readonly handle: WorkerHandle;
  isIdle: boolean;
  /** What the worker was last told to run. */
  executionId?: string;
  /** The agent whose files the worker last worked with. */
  directory?: string;
  /** What the worker last said of the prompt cache. */
  cache?: CacheRuntimeStateSchema;
  /** The worker was started with credentials that have changed since. */
  outdated?: boolean;
  /** The worker has sent nonsense; one line in the log is enough. */
  garbled?: boolean;
  /** Ends the worker when nobody needs it any more. */
  timer?: NodeJS.Timeout;
}

export interface WorkerListener {
  heard(targetId: string, event: WorkerEvent): void;
  /** The worker ended by itself. It may have finished this execution before. */
  ended(executionId: string): void;
  /** No worker holds the conversation of this agent directory any more. */
  released(directory: string): void;
}

/** One worker for each target, kept for the next execution. A worker that was let go is no longer heard. */
export class WorkerPool {
  readonly #workers = new Map<string, Worker>();

  constructor(
    private readonly fork: () => WorkerHandle,
    private readonly listener: WorkerListener,
  ) {}

  /** Throws when no worker can be started. */
  start(request: StartRequest): void {
    const targetId = request.target.id;
    if (this.#workers.get(targetId)?.outdated) this.#kill(targetId);
    if (this.#hand(request)) return;
    this.#kill(targetId); // it has ended a moment ago
    this.#begin(targetId);
    if (!this.#hand(request)) throw new Error('The new worker cannot hear.');
  }

  /** The target has nothing to do. Beyond a few idle workers, the one that has waited longest is let go. */
  rest(targetId: string): void {
    const worker = this.#workers.get(targetId);
    if (!worker) return;
    worker.isIdle = true;
    worker.timer ??= setInterval(() => this.#endIdle(targetId, worker), IDLE_MS).unref();
    worker.timer.refresh();
    this.#workers.delete(targetId);
    this.#workers.set(targetId, worker); // behind those that wait already
    const idle = [...this.#workers].filter(([, { isIdle }]) => isIdle);
    for (const [id] of idle.slice(0, -MAX_IDLE)) this.drop(id);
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

  /** Drops an idle worker. One that keeps the prompt cache warm is needed as long as it does. */
  #endIdle(targetId: string, { isIdle, cache }: Worker): void {
    if (isIdle && (!cache || cache.state === 'inactive')) this.drop(targetId);
  }

  #kill(targetId: string): Worker | undefined {
    const worker = this.#workers.get(targetId);
    clearInterval(worker?.timer);
    this.#workers.delete(targetId); // first, so that its exit is nobody's failure
    worker?.handle.kill();
    return worker;
  }

  /** Gives the work to the worker that the target has. */
  #hand(request: StartRequest): boolean {
    const worker = this.#workers.get(request.target.id);
    if (!worker) return false;
    worker.isIdle = false;
    worker.executionId = request.executionId;
    worker.directory = request.agentContext?.cwd ?? worker.directory;
    return this.send(request.target.id, request);
  }

  #begin(targetId: string): void {
    const worker: Worker = { handle: this.fork(), isIdle: false };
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
  }
}
