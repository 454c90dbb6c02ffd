import type { Model } from '../types.js';
import { bareId } from './bare-id.js';

export const OPENAI_DAY = 86_400;
export const OPENAI_HALF_DAY = 43_200;

/** How many seconds a provider keeps the beginning of a prompt, where it promises anything. */
export function promptCacheOf(provider: string, id: string): Model['promptCache'] {
  if (provider === 'anthropic' || (provider === 'openrouter' && /^~?anthropic\//.test(id)))
    return { short: 300, long: 3600 };
  if (provider !== 'openai') return undefined;
  if (/^gpt-(5\.[6-9]|[6-9])/.test(bareId(id))) return { short: 1800, long: OPENAI_HALF_DAY };
  return /^gpt-(4\.1|5)/.test(bareId(id)) ? { short: 300, long: OPENAI_DAY } : { short: 300 };
}
