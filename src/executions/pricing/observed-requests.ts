import type { AnalysisSchema } from '../../contracts/executions/analysis.js';
import { isRecord, readJson } from '../../contracts/json.js';

/** What the captured requests to the model say of extra charges. */
export interface ObservedRequests {
  /** For how long the provider was asked to keep the prompt. */
  readonly cacheTtls: readonly string[];
  /** Every request is known, and none let the provider search the web. */
  readonly searchRuledOut: boolean;
}

export function observedRequests({ events, usage }: AnalysisSchema): ObservedRequests {
  const requests = events.flatMap(({ kind, truncated, data }) => {
    const request = kind === 'request' && !truncated ? readJson(data) : undefined;
    return isRecord(request) ? [request] : [];
  });
  return {
    cacheTtls: [...new Set(requests.flatMap(cacheTtls))],
    searchRuledOut: requests.length > 0 && requests.length >= usage.length && !requests.some(searches),
  };
}

/** The default of a mark that names no time is five minutes. */
function cacheTtls(value: unknown): string[] {
  if (typeof value !== 'object' || value === null) return [];
  const own =
    'cache_control' in value && isRecord(value.cache_control) ? [String(value.cache_control.ttl ?? '5m')] : [];
  return [...own, ...Object.values(value).flatMap(cacheTtls)];
}

const searches = ({ web_search_options, plugins, tools, model }: Readonly<Record<string, unknown>>): boolean =>
  web_search_options !== undefined ||
  records(plugins).some(({ id }) => id === 'web') ||
  records(tools).some(({ type }) => String(type).includes('web_search')) ||
  String(model).endsWith(':online');

const records = (list: unknown) => (Array.isArray(list) ? list.filter(isRecord) : []);
