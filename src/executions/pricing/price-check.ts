import { z } from 'zod';
import { type AnalysisSchema, emptyAnalysis } from '../../contracts/executions/analysis.js';
import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import { MAX_PRICE_NOTE_CHARS, type PricingResultSchema } from '../../contracts/executions/pricing.js';
import { CODEX } from '../../contracts/models/codex.js';
import { sha256 } from '../../kernel/json.js';
import { cutText } from '../../kernel/text.js';
import type { Execution } from '../execution.js';
import { checkAgainstCatalogue } from './catalogue-check.js';
import { estimateCost } from './estimate-cost.js';
import { observedRequests } from './observed-requests.js';
import { priceSource, pricingProvider, readPriceSource } from './price-source.js';
import type { PriceVerifier } from './runtime-price-verifier.js';
import { verifierPrompt } from './verifier-prompt.js';
import { provedPrice } from './verifier-reply.js';

/** What is priced: the tokens of one execution. */
export interface PricedRun {
  readonly provider: string;
  readonly model: string;
  readonly analysis: AnalysisSchema;
}

export const pricedRun = ({ outcome, analysis = emptyAnalysis() }: ExecutionRecordSchema): PricedRun => ({
  provider: outcome.effective.provider,
  model: outcome.effective.model,
  analysis,
});

/** Who looks the price up. */
export interface PriceChecker {
  readonly verify: PriceVerifier;
  readonly profile: Execution['profile'];
  readonly signal: AbortSignal;
}

export const unpriced = (model: string, status: PricingResultSchema['status']): PricingResultSchema => ({
  status,
  checkedAt: null,
  sourceUrl: null,
  sourceHash: null,
  model,
  rates: null,
  quote: '',
  explanation: 'Prices have not been checked.',
  estimatedUSD: null,
  verificationUsage: null,
  verifierModel: null,
});

/** What the rates depend on: executions with equal conditions can share them. */
export function pricingScope({ provider, model, analysis: { usage, events } }: PricedRun): object {
  const conditions =
    provider === CODEX
      ? [usage.length > 0, usage.some(({ cacheRead }) => cacheRead > 0), usage.some(({ cacheWrite }) => cacheWrite > 0)]
      : {
          usage: usage.map(({ input, output, cacheRead, cacheWrite }) => ({ input, output, cacheRead, cacheWrite })),
          requests: events.flatMap(({ kind, data, truncated }) => (kind === 'request' ? [{ data, truncated }] : [])),
        };
  return { version: 1, provider, model, source: priceSource(provider), conditions };
}

/** Looks the price up in the official source. Never rejects: what cannot be proved is unavailable, with the reason. */
export async function checkPrice(run: PricedRun, checker: PriceChecker): Promise<PricingResultSchema> {
  const result = unpriced(run.model, 'unavailable');
  try {
    await prove(result, run, checker);
  } catch (error) {
    result.explanation = cutText(reasonOf(error), { units: MAX_PRICE_NOTE_CHARS }) || 'Price verification failed.';
  }
  return run.provider === CODEX ? asReference(result) : result;
}

function reasonOf(error: unknown): string {
  if (error instanceof z.ZodError) return z.prettifyError(error);
  return error instanceof Error ? error.message : '';
}

/** Notes in the result how far it has come. */
async function prove(result: PricingResultSchema, run: PricedRun, checker: PriceChecker): Promise<void> {
  const { provider, model, analysis } = run;
  const { verify, profile, signal } = checker;
  const rows = analysis.usage;
  if (rows.length === 0) throw new Error('No recorded token usage is available for an API estimate.');
  const url = priceSource(provider);
  if (!url) throw new Error('No official pricing source is configured for this provider.');
  const checkedAt = new Date().toISOString();
  Object.assign(result, { sourceUrl: url, checkedAt } satisfies Partial<PricingResultSchema>);

  const { text, catalogue } = await readPriceSource(url, { provider: pricingProvider(provider), model }, signal);
  result.sourceHash = sha256(text);
  const observed = observedRequests(analysis);
  result.verifierModel = `${profile.provider}/${profile.model}`;
  const prompt = verifierPrompt({ provider, model, url, checkedAt, text, rows, observed });
  const reply = await verify(prompt, profile, signal);
  result.verificationUsage = reply.usage;

  const { rates, quote, explanation, explanationZh } = provedPrice(reply.text, model, text);
  if (catalogue) checkAgainstCatalogue(rates, catalogue, rows, observed);
  Object.assign(result, {
    status: 'verified',
    rates,
    quote,
    explanation,
    ...(explanationZh !== undefined && { explanationZh }),
    estimatedUSD: estimateCost(rows, rates),
  } satisfies Partial<PricingResultSchema>);
}

const REFERENCE =
  'Standard short-context API reference estimate; excludes long-context and regional uplifts, not subscription charges or an actual bill. ';
const REFERENCE_ZH = '依標準短上下文 API 單價估算，不含長上下文及地區加價，非訂閱費用或實際帳單。';

/** A subscription is not paid by the token. */
function asReference(result: PricingResultSchema): PricingResultSchema {
  const { explanation, explanationZh = explanation } = result;
  return {
    ...result,
    explanation: cutText(REFERENCE + explanation, { units: MAX_PRICE_NOTE_CHARS }),
    explanationZh: cutText(REFERENCE_ZH + explanationZh, { units: MAX_PRICE_NOTE_CHARS }),
  };
}
