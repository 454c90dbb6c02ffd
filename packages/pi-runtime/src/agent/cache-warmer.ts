import { clampThinkingLevel, thinksByBudget } from '../providers/thinking.js';
import type { AssistantMessage, CacheRetention, Usage } from '../types.js';
import type { AnsweredRequest, ModelRequest } from './model-request.js';

/** "streaming" keeps the provider's prompt cache while a run lasts, "idle" between runs as well. */
export type CacheWarmingMode = 'off' | 'streaming' | 'idle';

export interface CacheWarmingStatus {
  readonly state: 'inactive' | 'scheduled' | 'refreshing';
  /** Why the cache is not kept. */
  readonly reason?: string;
  /** Milliseconds since 1970. */
  readonly nextWarmAt?: number;
  /** What the next request costs less when the cache is kept until then, with the cost of keeping it taken off. */
  readonly expectedSavingsUSD?: number;
}

/** The least that every provider accepts as the length of an answer. */
const ANSWER_TOKENS = 16;

/** Repeats the newest request shortly before the provider forgets it, as long as that is cheaper than to send it anew. */
export class CacheWarmer {
  /** What the requests of the session ask for. */
  retention: CacheRetention = 'short';
  private mode: CacheWarmingMode = 'off';
  private isRunning = false;
  private newest: AnsweredRequest | undefined;
  private spentUSD = 0;
  private obstacle: string | undefined;
  private timer: NodeJS.Timeout | undefined;
  private refresh: AbortController | undefined;

  constructor(private readonly ask: (request: ModelRequest, signal: AbortSignal) => Promise<AssistantMessage>) {}

  setMode(mode: CacheWarmingMode): void {
    this.mode = mode;
    this.plan();
  }

  setRunning(isRunning: boolean): void {
    this.isRunning = isRunning;
    this.plan();
  }

  answered(newest: AnsweredRequest): void {
    this.newest = newest;
    this.spentUSD = 0;
    this.plan();
  }

  get status(): CacheWarmingStatus {
    const outlook = this.outlook();
    if ('reason' in outlook) return { state: 'inactive', ...outlook };
    return { state: this.refresh ? 'refreshing' : 'scheduled', ...outlook };
  }

  private outlook(): { reason: string } | { nextWarmAt: number; expectedSavingsUSD: number } {
    if (this.mode === 'off') return { reason: 'Cache warming is off.' };
    if (this.mode === 'streaming' && !this.isRunning) return { reason: 'The cache is kept only while a run lasts.' };
    if (this.obstacle) return { reason: this.obstacle };
    if (!this.newest) return { reason: 'Nothing has been sent yet.' };

    const { request, sentAt, usage } = this.newest;
    const { cost, promptCache } = request.model;
    const lifetimeMs = 1000 * ((this.retention !== 'none' && promptCache?.[this.retention]) || 0);
    if (lifetimeMs === 0) return { reason: 'The provider keeps no cache of a known lifetime for this model.' };
    // The budget is part of what was cached, and too large for a short answer.
    if (thinksByBudget(request.model) && clampThinkingLevel(request.model, request.thinkingLevel ?? 'off') !== 'off') {
      return { reason: 'While this model thinks, its cache can only be kept by whole answers.' };
    }
    if (Date.now() > sentAt + lifetimeMs) return { reason: 'The cache has expired.' };
    const perToken = Math.max(cost.input, cost.cacheWrite) - 2 * cost.cacheRead; // read to keep it, then to use it
    const expectedSavingsUSD = (promptTokens(usage) * perToken) / 1e6 - this.spentUSD;
    if (expectedSavingsUSD <= 0) return { reason: 'To keep the cache would cost more than it saves.' };
    return { nextWarmAt: sentAt + lifetimeMs * 0.9, expectedSavingsUSD };
  }

  private plan(): void {
    clearTimeout(this.timer);
    const outlook = this.outlook();
    if ('reason' in outlook) this.refresh?.abort();
    else if (!this.refresh) {
      const giveUp = ({ message }: Error) => this.end(`The cache could not be kept: ${message}`);
      this.timer = setTimeout(() => void this.warm().catch(giveUp), outlook.nextWarmAt - Date.now());
      this.timer.unref(); // never keeps a program alive
    }
  }

  private async warm(): Promise<void> {
    const { newest } = this;
    if (!newest) return;
    const refresh = new AbortController();
    this.refresh = refresh;
    const sentAt = Date.now();
    const answer = await this.ask({ ...newest.request, maxTokens: ANSWER_TOKENS }, refresh.signal);
    this.spentUSD += answer.usage.cost.total;
    if (answer.stopReason === 'error') throw new Error(answer.errorMessage);
    if (answer.stopReason === 'aborted') return this.end();
    if (this.newest === newest) this.newest = { ...newest, sentAt };
    const wasFound = answer.usage.cacheRead >= promptTokens(newest.usage) / 2;
    this.end(wasFound ? undefined : 'The provider did not find the conversation in its cache.');
  }

  private end(obstacle?: string): void {
    this.refresh = undefined;
    this.obstacle = obstacle;
    this.plan();
  }
}

const promptTokens = ({ input, cacheRead, cacheWrite }: Usage) => input + cacheRead + cacheWrite;
