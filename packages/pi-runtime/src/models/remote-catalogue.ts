import { codexHeaders } from '../providers/codex-headers.js';
import { proxiedFetch } from '../providers/provider-fetch.js';
import type { Api, Model } from '../types.js';
import { PI_VERSION } from '../version.js';

/** What a provider's own list tells of a model; few tell more than the id. */
export type ListedModel = { id: string } & Partial<Pick<Model, 'name' | 'contextWindow' | 'maxTokens' | 'input'>>;

type Json = Record<string, unknown>;

/** Asks a provider which models it has. */
export async function fetchCatalogue(
  api: Api,
  baseUrl: string,
  key: string,
  signal?: AbortSignal,
): Promise<ListedModel[]> {
  const query: Partial<Record<Api, string>> = {
    'openai-codex-responses': `?client_version=${PI_VERSION}`, // models are hidden from clients that seem too old
    'google-generative-ai': '?pageSize=1000',
    'anthropic-messages': '?limit=1000',
  };
  const address = `${baseUrl}/models${query[api] ?? ''}`;
  const response = await proxiedFetch(address, { headers: authorization(api, key), signal });
  if (!response.ok) {
    await response.body?.cancel();
    throw new Error(`The list of models was refused with HTTP ${response.status}.`);
  }
  const answer = (await response.json()) as Json | Json[];
  const list = Array.isArray(answer) ? answer : (answer.data ?? answer.models);
  if (!Array.isArray(list)) throw new Error('The answer is no list of models.');
  return list.flatMap((entry: Json) => readEntry(entry) ?? []);
}

function authorization(api: Api, key: string): Record<string, string> {
  if (api === 'anthropic-messages') return { 'x-api-key': key, 'anthropic-version': '2023-06-01' };
  if (api === 'google-generative-ai') return { 'x-goog-api-key': key };
  return { authorization: `Bearer ${key}`, ...(api === 'openai-codex-responses' && codexHeaders(key)) };
}

/** Each provider has its own word for the same thing. */
function readEntry(entry: Json): ListedModel | undefined {
  const id = text(entry.id ?? entry.slug ?? entry.name)?.replace(/^models\//, '');
  const isHidden = entry.visibility === 'hide' || entry.active === false;
  const isOtherKind =
    typeof entry.type === 'string' && /image|audio|embed|rerank|transcribe|moderation/.test(entry.type);
  if (!id || isHidden || isOtherKind) return undefined;
  const name = text(entry.display_name ?? entry.displayName);
  const contextWindow = count(
    entry.context_length ??
      entry.context_window ??
      entry.max_context_length ??
      entry.max_input_tokens ??
      entry.inputTokenLimit,
  );
  const maxTokens = count(
    entry.max_completion_tokens ?? entry.max_output_tokens ?? entry.outputTokenLimit ?? entry.max_tokens,
  );
  const kinds = (entry.architecture as Json | undefined)?.input_modalities ?? entry.input_modalities;
  return {
    id,
    ...(name && { name }),
    ...(contextWindow && { contextWindow }),
    ...(maxTokens && { maxTokens }),
    ...(Array.isArray(kinds) && { input: kinds.includes('image') ? ['text', 'image'] : ['text'] }),
  };
}

const text = (value: unknown) => (typeof value === 'string' && value !== '' ? value : undefined);
const count = (value: unknown) => (typeof value === 'number' && value > 0 ? value : undefined);
