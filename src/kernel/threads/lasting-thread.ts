import { SerialQueue } from '../serial-queue.js';
import { type StartedThread, startThread } from './start-thread.js';
import { ask, refuseStopped, resultOf, ThreadError, type ThreadLimits, type ThreadOptions } from './thread.js';
import type { ThreadAnswer, ThreadCall, ThreadWork } from './thread-work.js';

export interface LastingCallOptions extends ThreadOptions {
  /** Takes the place of the thread's own limit. It counts from the beginning of the work, not of the wait for it. */
  readonly timeoutMs?: number;
}

/**
 * A thread that keeps what it opens, such as a database. It starts with the first call and does one after the other.
 * A call that is stopped while it runs, or takes too long, ends the thread; the next call starts it anew. Arguments,
 * results and errors pass as they do with `threadOf`.
 */
export class LastingThread<Work extends ThreadWork> {
  readonly #turns = new SerialQueue();
  #thread: StartedThread | undefined;
  #isClosed = false;

  constructor(
    private readonly program: URL,
    private readonly limits: ThreadLimits,
  ) {}

  async call<Name extends keyof Work & string>(
    name: Name,
    args: Parameters<Work[Name]>,
    options: LastingCallOptions = {},
  ): Promise<Awaited<ReturnType<Work[Name]>>> {
    if (this.#isClosed) throw new ThreadError('ended', 'The thread is closed.');
    const { signal } = options;
    refuseStopped(signal);
    const answer = this.#turns.run(() => this.#ask({ name, args }, options));
    return resultOf(await (signal ? unlessAborted(answer, signal) : answer)) as Awaited<ReturnType<Work[Name]>>;
  }

  /** Lets what was asked for end first. */
  async close(): Promise<void> {
    this.#isClosed = true;
    await this.#turns.settled();
    await this.#thread?.end();
  }

  async #ask(
    call: ThreadCall,
    { timeoutMs = this.limits.timeoutMs, ...options }: LastingCallOptions,
  ): Promise<ThreadAnswer> {
    refuseStopped(options.signal);
    this.#thread ??= this.#start();
    const thread = this.#thread;
    thread.worker.ref();
    try {
      return await ask(thread, call, { ...this.limits, timeoutMs }, options);
    } catch (error) {
      this.#thread = undefined;
      throw error;
    } finally {
      thread.worker.unref();
    }
  }

  #start(): StartedThread {
    const thread = startThread(this.program, this.limits.memoryMb);
    const forget = () => {
      if (this.#thread === thread) this.#thread = undefined;
    };
    // Whoever waits for an answer hears of it as well; between two calls nobody would.
    thread.worker.on('error', forget).on('exit', forget);
    return thread;
  }
}

/** Who waits for its turn need not wait for those before it once it is stopped. */
function unlessAborted<Result>(result: Promise<Result>, signal: AbortSignal): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = () => reject(new ThreadError('aborted', 'Stopped by its caller.'));
    signal.addEventListener('abort', stop, { once: true });
    const release = () => signal.removeEventListener('abort', stop);
    result.then(resolve, reject).finally(release);
  });
}
