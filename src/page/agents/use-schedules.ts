import { useEffect, useMemo } from 'react';
import type { Bridge } from '../shared/bridge.js';
import { useOperation } from '../shared/use-operation.js';
import type { Schedules } from './page-context.js';

const EVERY_MS = 5_000;

/** One reader for all rows of the table. */
export function useSchedules(api: Bridge): Schedules & { refresh: () => void } {
  const { data, error, refresh } = useOperation(api, 'schedules.list', {}, EVERY_MS);
  useEffect(() => {
    const onFocus = () => void refresh();
    window.addEventListener('focus', onFocus);
    return () => window.removeEventListener('focus', onFocus);
  }, [refresh]);
  const hasFailed = error !== '';
  return useMemo(() => ({ rows: data?.schedules, hasFailed, refresh }), [data, hasFailed, refresh]);
}
