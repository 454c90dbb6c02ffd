import { useCallback, useEffect, useState } from 'react';
import type { Bridge } from '../../shared/bridge.js';

/** A number that rises when a file may be another one, and the way to say so. */
export function useChangedOutput(api: Bridge): [round: number, look: () => void] {
  const [round, setRound] = useState(0);
  const look = useCallback(() => setRound((last) => last + 1), []);
  useEffect(() => api.onAgentStateChanged(look), [api, look]);
  return [round, look];
}
