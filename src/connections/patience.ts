import { Deadline } from '../kernel/deadline.js';

/** Far more than a question to an account takes as a rule, and less than a model waits for. */
const PATIENCE_MS = 15_000;

/**
 * For work that finds no room at once, since several agents may begin at seven in the morning:
 *
 *     const patience = new Patience({ signal });
 *     while (isFull() && !patience.isOver) await patience.forOneOf(running);
 *     patience.release();
 *
 * Whoever takes the room does so before anything else is awaited.
 */
export class Patience {
  readonly #deadline: Deadline;
  readonly #end: Promise<unknown>;

  constructor({
    signal,
    timeoutMs = PATIENCE_MS,
  }: { signal?: AbortSignal | undefined; timeoutMs?: number | undefined }) {
    this.#deadline = new Deadline({ signal, timeoutMs });
    this.#end = new Promise((resolve) => this.#deadline.signal.addEventListener('abort', resolve));
  }

  get isOver(): boolean {
    return this.#deadline.signal.aborted;
  }

  /** How the others end is told to those who have asked for them. */
  async forOneOf(running: Iterable<Promise<unknown>>): Promise<void> {
    await Promise.race([...running, this.#end]).catch(() => {});
  }

  release(): void {
    this.#deadline.release();
  }
}
