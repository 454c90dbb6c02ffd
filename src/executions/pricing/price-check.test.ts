import { expect, test } from 'vitest';
import { emptyAnalysis } from '../../contracts/executions/analysis.js';
import { checkPrice } from './price-check.js';
import { found, type PageAnswer, PRICE_PAGE, publishPrices, usage } from './price-page.fixture.js';

const { rates } = found;
const model = { id: 'lab', name: 'Lab', context_length: 1, pricing: { prompt: '0.000003', completion: '0.000015' } };
const catalogue = (pricing: object = {}) => ({
  body: JSON.stringify({ data: [{ id: 'lab:free' }, { ...model, pricing: { ...model.pricing, ...pricing } }] }),
});
const inCatalogue = { quote: '"prompt":"0.000003"' };
const hour = { cache_control: { type: 'ephemeral', ttl: '1h' } };

interface Check {
  page?: PageAnswer;
  reply?: object | string;
  provider?: string;
  rows?: ReturnType<typeof usage>[];
  request?: object;
}

test.each<[string, Check, string]>([
  ['a page that proves it', {}, 'verified: List prices.'],
  ['nothing used', { rows: [] }, 'No recorded token usage'],
  ['a provider without a source', { provider: 'nobody' }, 'No official pricing source'],
  ['a page that is gone', { page: { status: 404, body: PRICE_PAGE } }, 'Official pricing page returned HTTP 404.'],
  ['an empty page', { page: {} }, 'Official pricing source returned no content.'],
  [
    'a page elsewhere',
    { page: { status: 302, headers: { location: 'https://a.invalid' } } },
    'The server answered with a',
  ],
  ['a huge page', { page: { body: 'x'.repeat(4_000_001) } }, 'Official pricing page exceeds the verification limit.'],
  ['a long text', { page: { body: 'x'.repeat(160_001) } }, 'Official pricing text is too large'],
  ['words that the page does not say', { reply: { quote: 'lab $3 / $16' } }, 'List prices.'],
  ['no words', { reply: { quote: '', explanation: '' } }, 'The model could not substantiate'],
  ['another model', { reply: { model: 'lab-2' } }, 'List prices.'],
  ['a doubt', { reply: { verified: false, rates: null, explanation: 'Tiers.' } }, 'Tiers.'],
  ['half an answer', { reply: '{"verified":true}' }, '✖ Invalid input'],
  ['no JSON', { reply: 'Sure! $3.' }, 'Unexpected token'],
  ['a subscription', { provider: 'openai-codex' }, 'verified: Standard short-context API reference estimate;'],
  ['a catalogue that agrees', { provider: 'openrouter', page: catalogue(), reply: inCatalogue }, 'verified'],
  [
    'a catalogue that says more',
    { provider: 'openrouter', page: catalogue({ prompt: '0.0000030001' }), reply: { quote: 'lab' } },
    'Verified rates disagree',
  ],
  [
    'a catalogue without the model',
    { provider: 'openrouter', page: { body: '{"data":[{"id":"lab:free"}]}' } },
    'Exact model was not found',
  ],
  [
    'a fee for each request',
    { provider: 'openrouter', page: catalogue({ request: '0.01' }), reply: inCatalogue },
    'Additional provider charges',
  ],
  [
    'a search that may have happened',
    {
      provider: 'openrouter',
      page: catalogue({ web_search: '0.01' }),
      reply: inCatalogue,
      request: { plugins: [{ id: 'web' }] },
    },
    'Additional provider charges',
  ],
  [
    'a search that has not',
    { provider: 'openrouter', page: catalogue({ web_search: '0.01' }), reply: inCatalogue, request: {} },
    'verified',
  ],
  [
    'a cache of unknown age',
    {
      provider: 'openrouter',
      page: catalogue({ input_cache_write: '0.000004', input_cache_write_1h: '0.000006' }),
      reply: { ...inCatalogue, rates: { ...rates, cacheWrite: 4 } },
      rows: [usage({ cacheWrite: 1 })],
      request: { messages: [hour, { cache_control: { type: 'ephemeral' } }] },
    },
    'Cache-write TTL could not be determined',
  ],
  [
    'a cache of one hour',
    {
      provider: 'openrouter',
      page: catalogue({ input_cache_write: '0.000004', input_cache_write_1h: '0.000006' }),
      reply: { ...inCatalogue, rates: { ...rates, cacheWrite: 6 } },
      rows: [usage({ cacheWrite: 1 })],
      request: { messages: [hour] },
    },
    'verified',
  ],
])(
  '%s',
  async (_, { page = { body: PRICE_PAGE }, reply = {}, provider = 'anthropic', rows = [usage()], request }, end) => {
    await publishPrices(page);
    const events = request
      ? [{ kind: 'request' as const, at: '', label: '', data: JSON.stringify(request), truncated: false }]
      : [];
    const result = await checkPrice(
      { provider, model: 'lab', analysis: { ...emptyAnalysis(), usage: rows, events } },
      {
        verify: async () => ({
          text: typeof reply === 'string' ? reply : JSON.stringify({ ...found, ...reply }),
          usage: null,
        }),
        profile: { tier: 'high', provider: 'openai', model: 'lab', thinkingLevel: 'off' },
        signal: new AbortController().signal,
      },
    );
    const { status, explanation } = result;
    expect(status === 'verified' ? `${status}: ${explanation}` : explanation).toContain(end);
  },
);
