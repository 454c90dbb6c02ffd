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
  #last: Promise<unknown> = Promise.resolve();

  /**
   * Gives the task's result. A running task may not queue another on the same queue, since waiting for it would never
   * end: that is refused at once. Do the inner work directly, or queue it after the task.
   */
  async run<Result>(task: () => Result | Promise<Result>): Promise<Result> {
    const outer = this.#refuseFromWithin();
    const result = this.#last.then(async () => {
      const frame: Frame = { queue: this, running: true, outer };
      try {
        return await frames.run(frame, task);
      } finally {
        frame.running = false;
      }
    });
    this.#last = result.then(nothing, nothing); // a failure is the caller's to hear; the next task goes on
    return result;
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
