import { once } from 'node:events';
import { setTimeout as wait } from 'node:timers/promises';
import type { Worker } from 'node:worker_threads';
import { Refusal } from '../../contracts/operation.js';
import { Deadline } from '../deadline.js';
import { CodedError } from '../errors.js';
import { type StartedThread, startThread } from './start-thread.js';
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

/** `ended`: the thread ended by itself, without an answer. */
export class ThreadError extends CodedError<'time-limit' | 'memory-limit' | 'aborted' | 'ended'> {}

/**
 * Gives a function that does one piece of work in a thread of its own, while this one goes on answering. Arguments and
 * results are copied, and a `Buffer` arrives as a plain `Uint8Array`. What the work throws is thrown here; of the classes
 * of errors, `Refusal` and `CodedError` are kept, and of the system's own errors their codes.
 */
export const threadOf =
  <Work extends ThreadWork>(program: URL, limits: ThreadLimits) =>
  async <Name extends keyof Work & string>(
    name: Name,
    args: Parameters<Work[Name]>,
    options: ThreadOptions = {},
  ): Promise<Awaited<ReturnType<Work[Name]>>> => {
    refuseStopped(options.signal);
    const thread = startThread(program, limits.memoryMb);
    try {
      const answer = await ask(thread, { name, args, isLast: true }, limits, options);
      return resultOf(answer) as Awaited<ReturnType<Work[Name]>>;
    } finally {
      void thread.end(); // whatever it has left open
    }
  };

/** A stopped thread ends within milliseconds, unless one step of the engine itself takes longer. */
const GRACE_MS = 1_000;

/** Ends the thread when it gives no answer. It does one thing at a time. */
export async function ask(
  thread: StartedThread,
  call: ThreadCall,
  limits: ThreadLimits,
  { signal, give }: ThreadOptions,
): Promise<ThreadAnswer> {
  const { worker } = thread;
  const { stopping, release } = watch(limits, signal);
  const listening = new AbortController();
  const next = (emitter: Worker | AbortSignal, event: string) =>
    once(emitter as Worker, event, { signal: listening.signal });
  try {
    const answer = next(worker, 'message');
    const ended = next(worker, 'exit').then(() => {
      throw new ThreadError('ended', 'The thread ended without an answer.');
    });
    const stopped = next(stopping, 'abort').then(() => {
      throw stopping.reason;
    });
    worker.postMessage(call, give ? wholeBuffers(call.args) : []);
    const [message] = await Promise.race([answer, ended, stopped]);
    return message;
  } catch (error) {
    await Promise.race([thread.end(), wait(GRACE_MS)]);
    throw error;
  } finally {
    listening.abort();
    release();
  }
}

export function refuseStopped(signal: AbortSignal | undefined): void {
  if (signal?.aborted) throw new ThreadError('aborted', 'Stopped before its start.');
}

export function resultOf(answer: ThreadAnswer): unknown {
  if ('thrown' in answer) throw unpacked(answer.thrown);
  return answer.result;
}

const MEMORY_CHECK_MS = 50;

/** Aborts with the error that ends the work, as soon as there is a reason for one. */
function watch({ timeoutMs, memoryMb }: ThreadLimits, signal: AbortSignal | undefined) {
  const deadline = deadlineOf(timeoutMs, signal);
  const atStart = process.memoryUsage.rss();
  const memory = setInterval(() => {
    const grownMb = (process.memoryUsage.rss() - atStart) / 2 ** 20;
    if (grownMb > memoryMb) {
      deadline.end(new ThreadError('memory-limit', `This takes more than ${memoryMb} MB of memory.`));
    }
  }, MEMORY_CHECK_MS);
  return {
    stopping: deadline.signal,
    release() {
      clearInterval(memory);
      deadline.release();
    },
  };
}

/** For work in a thread or a process. */
export const deadlineOf = (timeoutMs: number, signal: AbortSignal | undefined): Deadline =>
  new Deadline({
    signal,
    timeoutMs,
    late: new ThreadError('time-limit', `Not done within ${timeoutMs / 1_000} seconds.`),
    stopped: new ThreadError('aborted', 'Stopped by its caller.'),
  });

function unpacked({ message, stack, refusal, coded, system }: Thrown): Error {
  const error = refusal ? new Refusal(...refusal) : coded ? new CodedError(...coded) : new Error(message);
  return Object.assign(error, { stack }, system);
}
