import { useEffect, useState } from 'react';
import type { ProviderIdSchema } from '../../../contracts/models/provider.js';
import type { Bridge } from '../../shared/bridge.js';

const SUGGEST_LIMIT = 20;
const PAUSE_MS = 200;
const MAX_QUERY_CHARS = 80;

/**
 * The models of a provider that match what is typed, asked for when the typing pauses. A search that fails leaves the
 * last ones. Without a text nothing is searched.
 */
export function useModelSearch(api: Bridge, provider: ProviderIdSchema, text?: string): readonly string[] {
  const [found, setFound] = useState<{ provider: string; models: readonly string[] }>({ provider, models: [] });

  useEffect(() => {
    if (text === undefined) return;
    let live = true;
    const timer = setTimeout(async () => {
      const query = text.trim().slice(0, MAX_QUERY_CHARS);
      const search = { provider, ...(query && { query }), limit: SUGGEST_LIMIT };
      const answer = await api.invoke('provider.models', search).catch(() => undefined);
      if (live && answer?.ok) setFound({ provider, models: answer.data.models });
    }, PAUSE_MS);
    return () => {
      live = false;
      clearTimeout(timer);
    };
  }, [api, provider, text]);

  return found.provider === provider ? found.models : [];
}
