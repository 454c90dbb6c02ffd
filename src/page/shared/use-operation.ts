import { useCallback, useEffect, useState } from 'react';
import type { Envelope } from '../../contracts/failure.js';
import type { Bridge } from './bridge.js';
import { t } from './language/translate.js';
import type { Data, Input, OperationId } from './operations.js';
import { useActive } from './use-active.js';

/**
 * Reads one operation and keeps it fresh while somebody can see it, or reads it once without `everyMs`:
 *
 *     const { data, error, retry } = useOperation(api, 'desktop.status', {}, 2_000);
 *
 * A failed read keeps the last data beside its error, and an unchanged answer draws nothing.
 */
export function useOperation<Id extends OperationId>(api: Bridge, operation: Id, input: Input<Id>, everyMs?: number) {
  const request = JSON.stringify([operation, input]);
  const active = useActive();
  const [round, setRound] = useState(0);
  const [view, setView] = useState<View<Data<Id>>>({ request, data: undefined, error: '' });

  // The request stands for the operation and its input, the round for another try.
  useEffect(() => {
    if (!active) return;
    return poll(api, operation, input, everyMs, (answer) => setView((last) => nextView(last, request, answer)));
  }, [api, request, everyMs, round, active]);

  const retry = useCallback(() => setRound((n) => n + 1), []);
  const { data, error } = view.request === request ? view : { data: undefined, error: '' };
  return { data, error, retry };
}

/** Until it is ended, when a late answer is dropped. The host could not be asked when there is no answer. */
export function poll<Id extends OperationId>(
  api: Bridge,
  operation: Id,
  input: Input<Id>,
  everyMs: number | undefined,
  onAnswer: (answer?: Envelope<Data<Id>>) => void,
): () => void {
  let live = true;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const read = async () => {
    const answer = await api.invoke(operation, input).catch(() => undefined);
    if (!live) return;
    onAnswer(answer);
    if (everyMs && live) timer = setTimeout(read, everyMs); // counted from the answer, so reads never overlap
  };
  void read();
  return () => {
    live = false;
    clearTimeout(timer);
  };
}

interface View<D> {
  request: string;
  data: D | undefined;
  /** Of the latest read. */
  error: string;
}

export function nextView<D>(last: View<D>, request: string, answer?: Envelope<D>): View<D> {
  const data = last.request === request ? last.data : undefined;
  if (!answer?.ok) {
    const unreachable = t('Cannot connect to the desktop application. Please reopen the application.');
    return { request, data, error: answer?.error.message ?? unreachable };
  }
  const same = JSON.stringify(data) === JSON.stringify(answer.data);
  return same && !last.error ? last : { request, data: same ? data : answer.data, error: '' };
}
