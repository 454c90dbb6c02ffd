import { useEffect } from 'react';
import type { Bridge } from '../../shared/bridge.js';

/** Calls for a new look whenever something may have changed for an agent: it was, or the user has been elsewhere. */
export function useAgentNews(api: Bridge, agentId: string, refresh: () => unknown): void {
  useEffect(() => {
    const ended = new AbortController();
    window.addEventListener('focus', () => refresh(), { signal: ended.signal });
    const end = api.onAgentStateChanged((event) => event.agentId === agentId && refresh());
    return () => {
      ended.abort();
      end();
    };
  }, [api, agentId, refresh]);
}
