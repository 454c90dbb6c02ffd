import type { ExecutionRecordSchema } from '../../contracts/executions/execution-record.js';
import type { PricingRequestSchema, PricingResultSchema } from '../../contracts/executions/pricing.js';
import { CODEX } from '../../contracts/models/codex.js';
import type { AgentFolder } from '../../formats/execution-files.js';
import type { Execution } from '../execution.js';
import type { ExecutionRecords } from '../records/execution-records.js';
import { type AgentFolders, ownerOf } from '../records/record-file.js';
import { estimateCost } from './estimate-cost.js';
import { checkPrice, type PricedRun, pricedRun, pricingScope, unpriced } from './price-check.js';
import { fresh, PricingCache } from './pricing-cache.js';
import type { PriceVerifier } from './runtime-price-verifier.js';
import { SavedPrices } from './saved-prices.js';

export interface ExecutionPricingOptions {
  readonly agents: AgentFolders;
  readonly records: Pick<ExecutionRecords, 'find'>;
  readonly verify: PriceVerifier;
  /** The model that reads the official sources. */
  readonly profile: () => Execution['profile'];
  /** Where verified rates are kept for other executions. */
  readonly cacheFolder: string;
}

/** Tells what finished executions would cost by official list prices. It never guesses. */
export class ExecutionPricing {
  readonly #saved: SavedPrices;
  readonly #cache: PricingCache;
  /** The latest result of every execution that was checked since the start. */
  readonly #jobs = new Map<string, PricingResultSchema>();
  readonly #ending = new AbortController();

  constructor(private readonly options: ExecutionPricingOptions) {
    this.#saved = new SavedPrices(options.agents);
    this.#cache = new PricingCache(options.cacheFolder);
  }

  /** Answers at once. A refresh begins a check, unless one is under way. */
  async get({ executionId, refresh }: PricingRequestSchema): Promise<PricingResultSchema> {
    const record = await this.options.records.find(executionId);
    const { status, effective } = record.outcome;
    if (status === 'running') return { ...unpriced(effective.model, 'unavailable'), ...STILL_RUNNING };
    const agent = ownerOf(record);
    const saved = await this.#saved.readPricing(agent, executionId);
    const key = `${agent.directory}:${executionId}`;
    const prior = this.#jobs.get(key) ?? saved; // looked up last, so that two refreshes cannot both begin
    if (prior && !isStale(prior, record) && (prior.status === 'checking' || !refresh)) return prior;
    if (!refresh) return unpriced(effective.model, 'idle');

    const checking = unpriced(effective.model, 'checking');
    this.#jobs.set(key, checking);
    const profile = this.options.profile();
    void this.#check(agent, record, profile).then((result) => this.#jobs.set(key, result));
    return checking;
  }

  /** Stops what is under way, without a result. */
  close(): void {
    this.#ending.abort();
  }

  /** Never rejects. */
  async #check(
    agent: AgentFolder,
    record: ExecutionRecordSchema,
    profile: Execution['profile'],
  ): Promise<PricingResultSchema> {
    const { signal } = this.#ending;
    const { verify } = this.options;
    const run = pricedRun(record);
    const failed = (explanation: string) => (error: unknown) => {
      console.error(`The price of execution ${record.outcome.id} was not kept:`, error);
      return { ...unpriced(run.model, 'unavailable'), explanation };
    };
    const result = await this.#cache
      .getOrCreate(pricingScope(run), () => checkPrice(run, { verify, profile, signal }))
      .then(({ value, reused }) => priceOf(run, value, reused))
      .catch(failed('Price cache could not be saved. Retry the estimate.'));
    if (signal.aborted) return result;
    return this.#saved
      .savePricing(agent, record.outcome.id, result)
      .then(() => result, failed('Price result could not be saved. Retry in the original workspace.'));
  }
}

const STILL_RUNNING = {
  explanation: 'Wait for execution to finish before checking its total cost.',
  explanationZh: '請等待執行結束後再查證完整費用。',
};

/** What was found for a run that had not ended yet says nothing of the whole. */
function isStale(prior: PricingResultSchema, { outcome: { endedAt } }: ExecutionRecordSchema): boolean {
  if (prior.createdAt !== undefined) return !fresh(prior);
  return prior.status === 'verified' && endedAt !== null && (prior.checkedAt ?? '') < endedAt;
}

/** The amount is this run's own, whoever has looked up the rates. */
function priceOf(run: PricedRun, found: PricingResultSchema, reused: boolean): PricingResultSchema {
  const cacheHit = reused && found.status === 'verified';
  const estimatedUSD = found.rates && estimateCost(run.analysis.usage, found.rates);
  const notes = run.provider === CODEX ? REUSED_REFERENCE : REUSED_RATES;
  return { ...found, cacheHit, estimatedUSD, ...(cacheHit && { ...notes, verificationUsage: null }) };
}

const REUSED_REFERENCE = {
  explanation:
    'Cached standard short-context API reference rates; excludes long-context and regional uplifts. Recalculated for this execution, not subscription charges or an invoice.',
  explanationZh:
    '沿用已查驗的標準短上下文 API 單價，依本次 token 用量重新計算；不含長上下文及地區加價，非訂閱費用或實際帳單。',
};
const REUSED_RATES = {
  explanation:
    "Cached official API rates for matching pricing conditions. Recalculated from this execution's recorded tokens; not an invoice.",
  explanationZh: '沿用相同計價條件的官方單價，依本次已記錄 token 用量重新計算，非實際帳單。',
};
