import type { WorkerHandle } from './worker-handle.js';

/** By then, starting the next spare worker takes no computing time from the one that was needed. */
const RENEWAL_MS = 3_000;
const KEPT_MS = 5 * 60_000;

interface Spare {
  readonly handle: WorkerHandle;
  /** The credentials with which the worker was started. */
  readonly credentials: string;
}

/** Keeps one worker ready that has no work yet, since its start takes most of the time until an agent begins. */
export class SpareWorker {
  #spare: Spare | undefined;
  #renewal: NodeJS.Timeout | undefined;
  #expectedAt = Number.NEGATIVE_INFINITY;
  readonly #expiry = setInterval(() => {
    if (!this.#isWanted()) this.#drop();
  }, KEPT_MS).unref();

  constructor(
    private readonly start: () => WorkerHandle,
    private readonly credentials: Readonly<Record<string, string | undefined>>,
    /** Whether the user is there, and may ask the next agent any moment. */
    private readonly isUserThere: () => boolean,
    /** The model that it will probably work with. */
    private readonly model: () => { provider: string; model: string },
  ) {}

  /** Somebody will soon need a worker, and perhaps another one after it. */
  expect(): void {
    this.#expectedAt = performance.now();
    this.prepare();
  }

  prepare(): WorkerHandle {
    const credentials = JSON.stringify(this.credentials);
    if (this.#spare?.credentials === credentials) return this.#spare.handle;
    this.#drop();
    const handle = this.start();
    const spare: Spare = { handle, credentials };
    this.#spare = spare;
    this.#expiry.refresh();
    handle.onExit(() => {
      if (this.#spare === spare) this.#spare = undefined;
    });
    const { provider, model } = this.model();
    try {
      handle.send({ type: 'prepare', provider, model });
    } catch {} // it did not start: whoever takes it finds out
    return handle;
  }

  /** Gives a worker, with the credentials of now. */
  readonly take = (): WorkerHandle => {
    const handle = this.prepare();
    this.#spare = undefined;
    clearTimeout(this.#renewal);
    this.#renewal = setTimeout(() => {
      if (this.#isWanted()) this.prepare();
    }, RENEWAL_MS).unref();
    return handle;
  };

  close(): void {
    clearTimeout(this.#renewal);
    clearInterval(this.#expiry);
    this.#drop();
  }

  #isWanted(): boolean {
    return this.isUserThere() || performance.now() - this.#expectedAt < KEPT_MS;
  }

  #drop(): void {
    const spare = this.#spare;
    this.#spare = undefined;
    spare?.handle.kill();
  }
}
