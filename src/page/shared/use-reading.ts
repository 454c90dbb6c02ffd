import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { Poller } from './poller.js';
import { useActive } from './use-active.js';

/** An error must not stand there long after its cause has gone. */
const AGAIN_MS = 3_000;

/**
 * Reads something and keeps it fresh while somebody can see it, or reads it once without `everyMs`. The key stands for
 * what is read: with another one the view begins anew.
 *
 *     const { data, error, refresh } = useReading(agentId, (signal) => readRuns(api, agentId, signal), 3_000);
 *
 * A failed read keeps the last data beside its error, and an unchanged answer draws nothing.
 */
export function useReading<Data>(key: string, read: (signal: AbortSignal) => Promise<Data>, everyMs?: number) {
  const active = useActive();
  const [view, setView] = useState<View<Data>>({ key, data: undefined, error: '' });
  const latest = useRef(read);
  useLayoutEffect(() => {
    latest.current = read;
  });
  const poller = useMemo(() => {
    const onAnswer = (answer: PromiseSettledResult<Data>) => setView((last) => nextView(last, key, answer));
    const pauseMs = everyMs && ((hasFailed: boolean) => (hasFailed ? Math.min(everyMs, AGAIN_MS) : everyMs));
    return new Poller((signal) => latest.current(signal), onAnswer, pauseMs || undefined);
  }, [key, everyMs]);
  useEffect(() => (active ? poller.start() : undefined), [poller, active]);

  /** After a change. Gives false when the new state could not be read. */
  const refresh = useCallback(() => poller.refresh(), [poller]);
  /** Shows what an action has answered, as if it had just been read. */
  const replace = useCallback((data: Data) => poller.replace(data), [poller]);
  const { data, error } = view.key === key ? view : { data: undefined, error: '' };
  return { data, error, refresh, replace };
}

interface View<Data> {
  key: string;
  data: Data | undefined;
  /** Of the latest read. */
  error: string;
}

export function nextView<Data>(last: View<Data>, key: string, answer: PromiseSettledResult<Data>): View<Data> {
  const failed = answer.status === 'rejected';
  const data = last.key === key ? last.data : undefined;
  const error = failed ? (answer.reason as Error).message : '';
  const same = failed || JSON.stringify(data) === JSON.stringify(answer.value);
  if (same && last.key === key && last.error === error) return last;
  return { key, data: same ? data : answer.value, error };
}
