const EVERY_MS = 100;

export interface WatchedAccess {
  /** Ends with the caller, when the time is up, and as soon as the account may no longer be used. */
  readonly signal: AbortSignal;
  stop(): void;
}

/** Guards work at an outside service. `check` throws when the account has changed, or the user has taken it back. */
export function watchAccess(
  check: () => void,
  { signal: caller, timeoutMs }: { signal?: AbortSignal | undefined; timeoutMs: number },
): WatchedAccess {
  const ended = new AbortController();
  const stop = () => {
    clearInterval(watch);
    clearTimeout(limit);
  };
  const end = (reason: unknown) => {
    stop();
    ended.abort(reason);
  };
  const limit = setTimeout(() => end(new DOMException('The time is up.', 'TimeoutError')), timeoutMs);
  const watch = setInterval(() => {
    try {
      check();
    } catch (reason) {
      end(reason);
    }
  }, EVERY_MS);
  watch.unref();
  limit.unref();
  return { signal: caller ? AbortSignal.any([ended.signal, caller]) : ended.signal, stop };
}
