import { AsyncLocalStorage } from 'node:async_hooks';

/** The task from which code runs, and the task of another queue from which that one was started. */
interface Frame {
  queue: SerialQueue;
  running: boolean;
  outer: Frame | undefined;
}
const frames = new AsyncLocalStorage<Frame>();

/** Runs tasks one at a time, in the order in which they came. A task that fails stops only its own caller. */
export class SerialQueue {
  /** Ends with every task so far. */
  #last: Promise<unknown> = Promise.resolve();
  /** Ends with the latest task that runs alone. */
  #alone: Promise<unknown> = this.#last;

  /**
   * Gives the task's result. A running task may not queue another on the same queue, since waiting for it would never
   * end: that is refused at once. Do the inner work directly, or queue it after the task.
   */
  async run<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    const result = this.#after(this.#last, task);
    this.#last = result.then(nothing, nothing); // a failure is the caller's to hear; the next task goes on
    this.#alone = this.#last;
    return result;
  }

  /** Like `run`, for a task that changes nothing: it runs side by side with others of its kind that come next to it. */
  async share<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    const result = this.#after(this.#alone, task);
    this.#last = Promise.allSettled([this.#last, result]).then(nothing);
    return result;
  }

  #after<Result>(earlier: Promise<unknown>, task: () => Result | Promise<Result>): Promise<Result> {
    const outer = this.#refuseFromWithin();
    return earlier.then(async () => {
      const frame: Frame = { queue: this, running: true, outer };
      try {
        return await frames.run(frame, task);
      } finally {
        frame.running = false;
      }
    });
  }

  /** Resolves when every task queued so far has ended. Shutdown waits for this. */
  async settled(): Promise<void> {
    this.#refuseFromWithin();
    await this.#last;
  }

  #refuseFromWithin(): Frame | undefined {
    const current = living(frames.getStore());
    for (let frame = current; frame; frame = living(frame.outer)) {
      if (frame.queue === this) throw new Error('A task of a serial queue cannot wait for the same queue.');
    }
    return current;
  }
}

const nothing = () => {};

/** Ended tasks are skipped: what they left running, such as a timer, may queue again. */
function living(frame: Frame | undefined): Frame | undefined {
  let candidate = frame;
  while (candidate && !candidate.running) candidate = candidate.outer;
  return candidate;
}
