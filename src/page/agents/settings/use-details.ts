import { useEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';
import { t } from '../../shared/language/translate.js';
import { type AgentDetails, readDetails } from './read-details.js';

interface State {
  details: AgentDetails | undefined;
  error: string;
  /** How often the agent had been asked for. */
  round: number;
}

/**
 * Reads an agent when the view opens, and again only when the user says so: what they save is compared with what they
 * have seen.
 */
export function useDetails(api: Bridge, agentId: string) {
  const [round, setRound] = useState(1);
  const [state, setState] = useState<State>({ details: undefined, error: '', round: 0 });
  useEffect(() => {
    const reading = new AbortController();
    void readDetails(api, agentId, reading.signal)
      .then(
        (details) => ({ details, error: '' }),
        ({ message }: Error) => ({ error: message || t('Could not load agent details.') }),
      )
      .then((news) => reading.signal.aborted || setState((last) => ({ ...last, ...news, round })));
    return () => reading.abort();
  }, [api, agentId, round]);
  const loading = state.round < round;
  const { details, error } = state;
  return { details, loading, error: loading ? '' : error, reload: () => setRound(round + 1) };
}
