import type { AgentSession } from '@ulmira/pi-runtime';
import type { WorkerEvent } from '../contracts/executions/worker-messages.js';
import type { CacheRuntimeStateSchema, CacheSettingsSchema } from '../contracts/models/cache.js';
import { CODEX } from '../contracts/models/codex.js';
import { safeEvidence } from '../kernel/redaction.js';
import { cutText } from '../kernel/text.js';
import type { RequestLayer } from './request-layers.js';
import { readUsage } from './usage.js';

const REPORT_EVERY_MS = 1000;
const MAX_REASON_CHARS = 500;

/** Has every request ask for the cache that the user wants. */
export const retainCache =
  ({ retention }: Pick<CacheSettingsSchema, 'retention'>): RequestLayer =>
  (request) =>
  (model, context, options) => {
    const PI_CACHE_RETENTION = retention === 'long' ? 'long' : 'short';
    return request(model, context, {
      ...options,
      cacheRetention: retention,
      env: { ...options.env, PI_CACHE_RETENTION },
    });
  };

/** Keeps the prompt cache of one session warm as the user wants it, and tells the host what becomes of it. */
export class SessionCache {
  #isStopped = false;
  /** The last report, without its time. */
  #reported = '';
  readonly #timer: NodeJS.Timeout;
  readonly #unsubscribe: () => void;

  constructor(
    private readonly session: AgentSession,
    private readonly settings: CacheSettingsSchema,
    /** The execution that last used the session: warming goes on in its name. */
    private owner: string,
    private readonly send: (event: WorkerEvent) => void,
  ) {
    this.#warm();
    this.#unsubscribe = session.subscribe((event) => {
      if (event.type !== 'entry_appended' || event.entry.type !== 'usage' || event.entry.kind !== 'cache_warm') return;
      const usage = readUsage(event.entry.usage);
      if (usage) send({ type: 'cache_usage', executionId: this.owner, entryId: event.entry.id, usage });
    });
    this.#timer = setInterval(() => this.report(), REPORT_EVERY_MS);
  }

  setOwner(executionId: string): void {
    this.owner = executionId;
    this.#isStopped = false;
    this.#reported = '';
    this.#warm();
  }

  stop(): void {
    this.#isStopped = true;
    this.session.setCacheWarmingMode('off');
    this.report();
  }

  /** Says nothing when nothing has changed. */
  report(): void {
    const state = this.#state();
    const text = JSON.stringify(state);
    if (text === this.#reported) return;
    this.#reported = text;
    const { owner: executionId, settings } = this;
    const observedAt = new Date().toISOString();
    this.send({ type: 'cache_status', executionId, state: { ...state, observedAt } });
    if (!settings.showNotices) return;
    const event = { kind: 'runtime', at: observedAt, label: 'Prompt cache warming', ...safeEvidence(state) } as const;
    this.send({ type: 'trace', executionId, event });
  }

  dispose(): void {
    clearInterval(this.#timer);
    this.#unsubscribe();
  }

  #warm(): void {
    const { retention, warming } = this.settings;
    this.session.setCacheWarmingMode(retention === 'none' ? 'off' : warming);
  }

  #state(): Omit<CacheRuntimeStateSchema, 'observedAt'> {
    const { model, cacheWarmingStatus: status } = this.session;
    const { retention } = this.settings;
    const subscription = model.provider === CODEX;
    return {
      executionId: this.owner,
      provider: model.provider,
      model: model.id,
      effective: { ...this.settings, ...(this.#isStopped && { warming: 'off' }) },
      lifetimeSeconds: (retention !== 'none' && model.promptCache?.[retention]) || null,
      state: status.state,
      reason: status.reason === undefined ? null : cutText(status.reason, { units: MAX_REASON_CHARS }),
      nextWarmAt: status.nextWarmAt === undefined ? null : new Date(status.nextWarmAt).toISOString(),
      expectedSavingsUSD: subscription ? null : (status.expectedSavingsUSD ?? null),
      subscription,
    };
  }
}
