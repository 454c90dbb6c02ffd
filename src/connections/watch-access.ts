import { Ending } from '../kernel/ending.js';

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
  const ending = new Ending(limits);
  const watch = setInterval(() => {
    try {
      check();
    } catch (reason) {
      ending.end(reason);
    }
  }, EVERY_MS);
  const stop = () => {
    clearInterval(watch);
    ending.release();
  };
  if (ending.signal.aborted) stop();
  else ending.signal.addEventListener('abort', stop, { once: true });
  return { signal: ending.signal, stop };
}
