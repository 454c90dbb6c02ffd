import type { ModelPrice } from '@pydantic/genai-prices';
import { bareId } from '../providers/bare-id.js';
import { promptCacheOf } from '../providers/prompt-cache.js';
import type { Model, Prices } from '../types.js';
import { modelTraits } from './model-traits.js';
import { type PricedModel, priceList } from './price-list.facts.js';
import { CODEX, type ProviderDefinition } from './provider-list.js';

/** Price lists name everything that was ever sold; an agent needs a model that answers in text and calls tools. */
const OTHER_KINDS =
  /embed|rerank|whisper|tts|transcri|audio|realtime|live|image|vision-preview|dall-e|sora|veo|video|guard|moderation|ocr|voxtral|voice|orpheus|search|research|omni|davinci|babbage|:batch|^ft:|-$/i;
const USUAL_CONTEXT_WINDOW = 128_000;

export const answersInText = (id: string) => !OTHER_KINDS.test(id);

/** The models of one provider as the price list knows them, without network. */
export function builtInModels(provider: ProviderDefinition): Model[] {
  return pricedModels(provider).flatMap((info) => {
    const isOffered = !info.deprecated && provider.offers.test(info.id) && answersInText(info.id);
    return isOffered ? [describeModel(provider, `${provider.idPrefix ?? ''}${info.id}`, info)] : [];
  });
}

/** All that is known of a model by its id; `info` when the price list has it under this very name. */
export function describeModel(provider: ProviderDefinition, id: string, info = priceEntry(provider, id)): Model {
  const promptCache = promptCacheOf(provider.id, id);
  return {
    provider: provider.id,
    id,
    name: info?.name ?? id,
    api: provider.api,
    baseUrl: provider.baseUrl,
    ...modelTraits(id),
    contextWindow: info?.context_window ?? contextWindows().get(bareId(id)) ?? USUAL_CONTEXT_WINDOW,
    ...(provider.id === CODEX ? { cost: FREE } : costsOf(info)),
    ...(promptCache && { promptCache }),
  };
}

/** A subscription is not paid by the token. */
const FREE: Prices = { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 };

const pricedModels = ({ prices }: ProviderDefinition): readonly PricedModel[] => priceList[prices] ?? [];

function priceEntry(provider: ProviderDefinition, id: string): PricedModel | undefined {
  const { idPrefix = '' } = provider;
  const name = id.startsWith(idPrefix) ? id.slice(idPrefix.length) : id;
  return pricedModels(provider).find((info) => info.id === name);
}

function costsOf(info: PricedModel | undefined): Pick<Model, 'cost' | 'longCost'> {
  const prices = info ? currentPrices(info.prices) : {};
  const starts = Object.values(prices).flatMap((value) =>
    typeof value === 'object' ? value.tiers.map(({ start }) => start) : [],
  );
  const longCost = [...new Set(starts)]
    .sort((one, other) => one - other)
    .map((above) => ({ above, cost: costOf(prices, above + 1) }));
  return { cost: costOf(prices), ...(longCost.length > 0 && { longCost }) };
}

/** The prices of a request with so many tokens. */
function costOf(prices: ModelPrice, tokens = 0): Prices {
  const price = (name: string) => {
    const value = prices[`${name}_mtok`];
    if (typeof value !== 'object') return value;
    return value.tiers.findLast(({ start }) => tokens > start)?.price ?? value.base;
  };
  const input = price('input') ?? 0;
  return {
    input,
    output: price('output') ?? 0,
    cacheRead: price('cache_read') ?? input,
    cacheWrite: price('cache_write') ?? input,
  };
}

/** The latest prices that are in force; cheaper hours of the day are left out. */
function currentPrices(prices: PricedModel['prices']): ModelPrice {
  if (!Array.isArray(prices)) return prices;
  const today = new Date().toISOString().slice(0, 10);
  const inForce = prices.filter(
    ({ constraint }) => !constraint || (constraint.type === 'start_date' && constraint.start_date <= today),
  );
  return inForce.at(-1)?.prices ?? {};
}

let windows: Map<string, number> | undefined;

/** Context windows by bare id: one provider's entry often lacks what another's has for the same model. */
function contextWindows(): Map<string, number> {
  windows ??= new Map(
    Object.values(priceList)
      .flat()
      .flatMap((info) => (info.context_window ? [[bareId(info.id), info.context_window] as const] : [])),
  );
  return windows;
}
