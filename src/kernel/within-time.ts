export interface TimeLimit {
  readonly signal?: AbortSignal | undefined;
  readonly timeoutMs: number;
  /** What is said when the time is up. */
  readonly late?: string;
}

/**
 * Gives the work a signal that fires with the caller's, and when the time is up. `AbortSignal.any` over a signal of
 * `AbortSignal.timeout` may never do so: Node 20 can collect it before.
 */
export async function withinTime<Result>(
  { signal: caller, timeoutMs, late = 'The time is up.' }: TimeLimit,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const ending = new AbortController();
  const timer = setTimeout(() => ending.abort(new DOMException(late, 'TimeoutError')), timeoutMs);
  const stop = () => ending.abort(caller?.reason);
  caller?.addEventListener('abort', stop, { once: true });
  if (caller?.aborted) stop();
  try {
    return await work(ending.signal);
  } finally {
    clearTimeout(timer);
    caller?.removeEventListener('abort', stop);
  }
}
