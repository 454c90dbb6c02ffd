import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import { Refusal } from '../contracts/operation.js';
import { CodedError } from './errors.js';
import { startThread } from './start-thread.js';
import { type ThreadAnswer, type ThreadCall, type ThreadWork, type Thrown, wholeBuffers } from './thread-work.js';

export interface ThreadLimits {
  readonly timeoutMs: number;
  /** Measured by how much the whole process grows, so leave room for what else it does meanwhile. */
  readonly memoryMb: number;
}

export interface ThreadOptions {
  readonly signal?: AbortSignal | undefined;
  /** Gives the bytes among the arguments away: they are gone here. Copying megabytes would hold this thread up. */
  readonly give?: true;
}

/** `ended`: it ended by itself, without an answer. */
export class ThreadError extends CodedError<'time-limit' | 'memory-limit' | 'aborted' | 'ended'> {}

/**
 * Gives a function that does one piece of work in a thread of its own, while this one goes on answering. Arguments and
 * results are copied, and a `Buffer` arrives as a plain `Uint8Array`. What the work throws is thrown here; of the classes
 * of errors, `Refusal` and `CodedError` are kept, and of the system's own errors their codes.
 */
export const threadOf =
  <Work extends ThreadWork>(program: URL, limits: ThreadLimits) =>
  <Name extends keyof Work & string>(
    name: Name,
    args: Parameters<Work[Name]>,
    options: ThreadOptions = {},
  ): Promise<Awaited<ReturnType<Work[Name]>>> =>
    run(program, { name, args }, limits, options) as Promise<Awaited<ReturnType<Work[Name]>>>;

/** A stopped thread ends within milliseconds, unless one step of the engine itself takes longer. */
export const GRACE_MS = 1_000;

async function run(program: URL, call: ThreadCall, limits: ThreadLimits, options: ThreadOptions): Promise<unknown> {
  if (options.signal?.aborted) throw new ThreadError('aborted', 'Stopped before its start.');
  const thread = startThread(program, call, {
    transferList: options.give && wholeBuffers(call.args),
    // Well above the limit that is watched: at this one a large array would take the whole process with it.
    resourceLimits: { maxOldGenerationSizeMb: Math.max(4 * limits.memoryMb, 2_048) },
  });
  let answer: ThreadAnswer | undefined;
  thread.worker.once('message', (message: ThreadAnswer) => {
    answer = message;
    void thread.end(); // whatever it has left open
  });
  const exit = once(thread.worker, 'exit');
  const { stopping, release } = watch(limits, options.signal);
  const stopped = once(stopping, 'abort').then(() => {
    void thread.end();
    return Promise.race([exit, wait(GRACE_MS)]);
  });
  try {
    await Promise.race([exit, stopped]);
  } catch (error) {
    if (!answer && !stopping.aborted) throw error;
  } finally {
    release();
  }
  if (!answer) throw stopping.reason ?? new ThreadError('ended', 'The thread ended without an answer.');
  return resultOf(answer);
}

export function resultOf(answer: ThreadAnswer): unknown {
  if ('thrown' in answer) throw unpacked(answer.thrown);
  return answer.result;
}

const MEMORY_CHECK_MS = 50;

/** Aborts with the error that ends the work, as soon as there is a reason for one. */
export function watch({ timeoutMs, memoryMb }: ThreadLimits, signal: AbortSignal | undefined) {
  const controller = new AbortController();
  const stop = (...reason: ConstructorParameters<typeof ThreadError>) => controller.abort(new ThreadError(...reason));
  const onAbort = () => stop('aborted', 'Stopped by its caller.');
  const atStart = process.memoryUsage.rss();
  const memory = setInterval(() => {
    const grownMb = (process.memoryUsage.rss() - atStart) / 2 ** 20;
    if (grownMb > memoryMb) stop('memory-limit', `This takes more than ${memoryMb} MB of memory.`);
  }, MEMORY_CHECK_MS);
  const time = setTimeout(stop, timeoutMs, 'time-limit', `Not done within ${timeoutMs / 1_000} seconds.`);
  signal?.addEventListener('abort', onAbort, { once: true });
  return {
    stopping: controller.signal,
    release() {
      clearInterval(memory);
      clearTimeout(time);
      signal?.removeEventListener('abort', onAbort);
    },
  };
}

function unpacked({ message, stack, refusal, coded, system }: Thrown): Error {
  const error = refusal ? new Refusal(...refusal) : coded ? new CodedError(...coded) : new Error(message);
  return Object.assign(error, { stack }, system);
}
