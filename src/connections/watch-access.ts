import { Deadline } from '../kernel/deadline.js';

const EVERY_MS = 100;

export interface WatchedAccess {
  /** Ends with the caller, when the time is up, and as soon as the account may no longer be used. */
  readonly signal: AbortSignal;
  stop(): void;
}

/** Guards work at an outside service. `check` throws when the account has changed, or the user has taken it back. */
export function watchAccess(
  check: () => void,
  limits: { signal?: AbortSignal | undefined; timeoutMs: number },
): WatchedAccess {
  const deadline = new Deadline(limits);
  const watch = setInterval(() => {
    try {
      check();
    } catch (reason) {
      deadline.end(reason);
    }
  }, EVERY_MS);
  const stop = () => {
    clearInterval(watch);
    deadline.release();
  };
  if (deadline.signal.aborted) stop();
  else deadline.signal.addEventListener('abort', stop, { once: true });
  return { signal: deadline.signal, stop };
}
