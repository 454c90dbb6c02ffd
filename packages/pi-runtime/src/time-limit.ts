/** Fires with the caller's signal, and when the time is up. */
export function timeLimit(ms: number, caller?: AbortSignal): AbortSignal {
  const time = AbortSignal.timeout(ms);
  time.addEventListener('abort', () => {}); // keeps it: Node 20 collects a signal that only `AbortSignal.any` knows
  return caller ? AbortSignal.any([caller, time]) : time;
}
