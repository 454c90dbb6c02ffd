import { setTimeout as wait } from 'node:timers/promises';
import { isMainThread, SHARE_ENV, Worker, workerData } from 'node:worker_threads';

// The places in the gate, which both sides see.
const CALLS = 0;
const IS_ENDING = 1;

export interface StartedThread {
  readonly worker: Worker;
  /** Ends the thread, whatever it does, but for a call of the database engine: that ends first. */
  end(): Promise<unknown>;
}

export function startThread(program: URL, memoryMb: number): StartedThread {
  const gate = new Int32Array(new SharedArrayBuffer(8));
  const worker = new Worker(program, {
    workerData: { gate },
    env: SHARE_ENV, // a copy would tell upper and lower case apart even on Windows, which writes the names as it likes
    // Well above the limit that is watched: at this one a large array would take the whole process with it.
    resourceLimits: { maxOldGenerationSizeMb: Math.max(4 * memoryMb, 2_048) },
  });
  return {
    worker,
    async end() {
      Atomics.store(gate, IS_ENDING, 1);
      const hasEnded = () => worker.threadId === -1; // by itself, in whatever it was doing
      while (Atomics.load(gate, CALLS) > 0 && !hasEnded()) await wait(5);
      return worker.terminate();
    },
  };
}

const own = isMainThread ? undefined : (workerData as { readonly gate?: Int32Array } | null)?.gate;

/** For every call of the database engine: a thread that is ended in one takes the whole process with it. */
export function inEngine<Result>(work: () => Result): Result {
  if (!own) return work();
  if (Atomics.add(own, CALLS, 1) === 0 && Atomics.load(own, IS_ENDING)) {
    Atomics.store(own, CALLS, 0);
    Atomics.wait(own, IS_ENDING, 1); // here it is ended
  }
  try {
    return work();
  } finally {
    Atomics.sub(own, CALLS, 1);
  }
}
