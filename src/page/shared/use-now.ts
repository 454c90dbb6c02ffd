import { useEffect, useState } from 'react';

/** The time, renewed every second while something runs. */
export function useNow(isRunning: boolean, startedAt: number | null): number {
  const [now, setNow] = useState(Date.now);
  // Each start begins a second of its own.
  useEffect(() => {
    if (!isRunning) return;
    const tick = () => setNow(Date.now());
    tick();
    const timer = setInterval(tick, 1_000);
    return () => clearInterval(timer);
  }, [isRunning, startedAt]);
  return now;
}
