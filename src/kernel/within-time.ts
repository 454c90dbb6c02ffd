import { Ending } from './ending.js';

export interface TimeLimit {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** What is said when the time is up. */
  readonly late?: string;
}

/** Gives the work a signal that fires with the caller's, and when the time is up. */
export async function withinTime<Result>(
  { late = 'The time is up.', ...terms }: TimeLimit,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const ending = new Ending({ ...terms, late: new DOMException(late, 'TimeoutError') });
  try {
    return await work(ending.signal);
  } finally {
    ending.release();
  }
}
