import { afterEach, beforeEach, vi } from 'vitest';

/** Time stands still in the tests of a file, unless they move it, and the host's log is not shown. */
export function useScriptedTime(): void {
  beforeEach(() => {
    vi.useFakeTimers();
    vi.spyOn(console, 'error').mockImplementation(() => {});
  });
  afterEach(() => {
    vi.useRealTimers();
    vi.restoreAllMocks();
  });
}

/** Lets everything happen that needs no time. */
export const settle = () => vi.advanceTimersByTimeAsync(0);
