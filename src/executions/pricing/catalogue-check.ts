import type { UsageSchema } from '../../contracts/executions/analysis.js';
import type { PriceRatesSchema } from '../../contracts/executions/pricing.js';
import type { ObservedRequests } from './observed-requests.js';
import type { CataloguePrices } from './price-source.js';

const PER_TOKENS = 1_000_000;
const TOLERANCE = 0.000_000_01;

/** Throws unless the rates are those of the provider's own data, and all that these requests were charged for. */
export function checkAgainstCatalogue(
  rates: PriceRatesSchema,
  catalogue: CataloguePrices,
  rows: readonly UsageSchema[],
  { cacheTtls, searchRuledOut }: ObservedRequests,
): void {
  const used = { cacheRead: rows.some((row) => row.cacheRead > 0), cacheWrite: rows.some((row) => row.cacheWrite > 0) };
  if (used.cacheWrite && catalogue.input_cache_write_1h !== undefined && cacheTtls.length !== 1) {
    throw new Error('Cache-write TTL could not be determined for this execution.');
  }
  const keptForAnHour = cacheTtls.length === 1 && cacheTtls[0] === '1h';
  const agrees = (rate: number | null, field: string, isUsed = true) => {
    const price = catalogue[field];
    if (price === undefined || (rate === null && !isUsed)) return true;
    return rate !== null && Math.abs(rate - Number(price) * PER_TOKENS) <= TOLERANCE;
  };
  const isSame =
    agrees(rates.input, 'prompt') &&
    agrees(rates.output, 'completion') &&
    agrees(rates.cacheRead, 'input_cache_read', used.cacheRead) &&
    agrees(rates.cacheWrite, keptForAnHour ? 'input_cache_write_1h' : 'input_cache_write', used.cacheWrite);
  if (!isSame) throw new Error('Verified rates disagree with the official provider catalog.');

  const extras = ['request', 'image', 'internal_reasoning', ...(searchRuledOut ? [] : ['web_search'])];
  if (extras.some((field) => Number(catalogue[field]) > 0)) {
    throw new Error('Additional provider charges require a more detailed estimate.');
  }
}
