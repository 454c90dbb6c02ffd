import { z } from 'zod';
import { CODEX } from '../../contracts/models/codex.js';
import { type FetchError, fetchWhole } from '../../kernel/fetch.js';
import { pageText } from './page-text.js';

/** Where the providers publish their prices. Redirects are refused, so each address is the last of its way. */
const officialPricingSources: ReadonlyMap<string, string> = new Map([
  ['openrouter', 'https://openrouter.ai/api/v1/models'],
  ['anthropic', 'https://platform.claude.com/docs/en/about-claude/pricing'],
  ['openai', 'https://developers.openai.com/api/docs/pricing'],
  ['google', 'https://ai.google.dev/gemini-api/docs/pricing'],
  ['xai', 'https://docs.x.ai/docs/models'],
  ['deepseek', 'https://api-docs.deepseek.com/quick_start/pricing'],
  ['groq', 'https://groq.com/pricing'],
  ['mistral', 'https://mistral.ai/pricing/api'],
  ['cerebras', 'https://www.cerebras.ai/pricing'],
  ['together', 'https://www.together.ai/pricing'],
  ['fireworks', 'https://fireworks.ai/pricing'],
]);

/** Publishes its prices as data, in USD for one token. */
const CATALOGUE_PROVIDER = 'openrouter';
const FETCH_MS = 15_000;
const MAX_PAGE_BYTES = 4_000_000;
const MAX_TEXT_CHARS = 160_000;

/** Whose prices hold for a provider's models. */
export const pricingProvider = (provider: string): string => (provider === CODEX ? 'openai' : provider);

/** `base` stands in for all providers: each has a page of its name there. */
export function priceSource(provider: string, base = process.env.RURAVO_PRICE_URL): string | undefined {
  const name = pricingProvider(provider);
  const official = officialPricingSources.get(name);
  return official && base ? `${base.replace(/\/+$/, '')}/${name}` : official;
}

/** Decimal numbers as texts, by what is charged. */
export type CataloguePrices = Readonly<Record<string, unknown>>;

export interface PriceText {
  readonly text: string;
  /** Where the provider publishes data, what these say. */
  readonly catalogue?: CataloguePrices;
}

/** What the official source says. */
export async function readPriceSource(
  url: string,
  { provider, model }: { readonly provider: string; readonly model: string },
  signal: AbortSignal,
): Promise<PriceText> {
  const response = await fetchWhole(url, { timeoutMs: FETCH_MS, maxBytes: MAX_PAGE_BYTES, signal }).catch(
    (error: FetchError) => {
      if (error.code !== 'too-large') throw error;
      throw new Error('Official pricing page exceeds the verification limit.');
    },
  );
  const { status, body } = response;
  if (status < 200 || status > 299) throw new Error(`Official pricing page returned HTTP ${status}.`);
  if (body.length === 0) throw new Error('Official pricing source returned no content.');
  const page = body.toString('utf8');
  const price = provider === CATALOGUE_PROVIDER ? catalogueEntry(page, model) : { text: pageText(page) };
  if (price.text.length <= MAX_TEXT_CHARS) return price;
  throw new Error('Official pricing text is too large to verify completely.');
}

const CatalogueSchema = z.object({ data: z.array(z.looseObject({ id: z.string() })) });

function catalogueEntry(page: string, model: string): PriceText {
  const { data } = CatalogueSchema.parse(JSON.parse(page));
  const entry = data.find(({ id }) => id === model);
  if (!entry) throw new Error("Exact model was not found in the provider's current official catalog.");
  const { id, name, pricing, context_length } = entry;
  const catalogue = z.record(z.string(), z.unknown()).parse(pricing);
  return { text: JSON.stringify({ id, name, pricing, context_length }), catalogue };
}
