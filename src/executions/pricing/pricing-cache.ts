import { join } from 'node:path';
import { PricingResultSchema } from '../../contracts/executions/pricing.js';
import { atomicFile } from '../../kernel/atomic-file.js';
import { sha256 } from '../../kernel/json.js';
import { makeFolder } from '../../kernel/make-folder.js';
import { textFile } from '../../kernel/text-file.js';

const PRICE_CACHE_TTL = 7 * 24 * 3_600_000;

/** Whether the rates of a result still hold. */
export function fresh({ status, rates, createdAt }: PricingResultSchema): boolean {
  const age = Date.now() - Date.parse(createdAt ?? '');
  return status === 'verified' && rates !== null && age >= 0 && age < PRICE_CACHE_TTL;
}

/** Verified rates, for all executions that are priced under the same conditions. */
export class PricingCache {
  readonly #known = new Map<string, PricingResultSchema>();
  readonly #pending = new Map<string, Promise<PricingResultSchema>>();

  constructor(private readonly folder: string) {}

  /** `scope` is what the rates depend on. Whoever comes while they are looked up waits with the first. */
  async getOrCreate(
    scope: object,
    create: () => Promise<PricingResultSchema>,
  ): Promise<{ value: PricingResultSchema; reused: boolean }> {
    const key = sha256(JSON.stringify(scope));
    const pending = this.#pending.get(key);
    if (pending) return { value: await pending, reused: true };

    let reused = true;
    const lookUp = async () => {
      const kept = this.#known.get(key) ?? (await this.#read(key));
      if (kept && fresh(kept)) return kept;
      reused = false;
      return this.#keep(key, await create());
    };
    const value = lookUp().finally(() => this.#pending.delete(key));
    this.#pending.set(key, value);
    return { value: await value, reused };
  }

  async #keep(key: string, result: PricingResultSchema): Promise<PricingResultSchema> {
    if (result.status !== 'verified' || !result.rates) return result;
    const kept = { ...result, createdAt: new Date().toISOString() };
    this.#known.set(key, kept);
    await makeFolder(this.folder);
    await atomicFile(this.#path(key), JSON.stringify(kept));
    return kept;
  }

  /** A damaged file only means a new check. */
  async #read(key: string): Promise<PricingResultSchema | undefined> {
    try {
      return PricingResultSchema.parse(JSON.parse((await textFile(this.#path(key))) ?? ''));
    } catch {
      return undefined;
    }
  }

  #path(key: string): string {
    return join(this.folder, `${key}.json`);
  }
}
