import { findProvider, type ModelInfo } from '@pydantic/genai-prices';
import { PROVIDERS } from './provider-list.js';

export type PricedModel = Pick<ModelInfo, 'id' | 'name' | 'deprecated' | 'context_window' | 'prices'>;

const modelsOf = (providerId: string): PricedModel[] =>
  (findProvider({ providerId })?.models ?? []).map(({ id, name, deprecated, context_window, prices }) => ({
    id,
    name,
    deprecated,
    context_window,
    prices,
  }));

/** The models of all providers, by the name that the price list has for the provider. */
export const priceList: Record<string, readonly PricedModel[]> = Object.fromEntries(
  PROVIDERS.map(({ prices }) => [prices, modelsOf(prices)]),
);
