import type { UsageSchema } from '../../contracts/executions/analysis.js';
import type { PriceRatesSchema } from '../../contracts/executions/pricing.js';

const PER_TOKENS = 1_000_000;

/** In USD. Null when nothing was used, or something that has no known price. */
export function estimateCost(rows: readonly UsageSchema[], rates: PriceRatesSchema): number | null {
  const { cacheRead, cacheWrite } = rates;
  const isUnknown = (row: UsageSchema) =>
    (row.cacheRead > 0 && cacheRead === null) || (row.cacheWrite > 0 && cacheWrite === null);
  if (rows.length === 0 || rows.some(isUnknown)) return null;
  const costs = rows.map(
    (row) =>
      row.input * rates.input +
      row.output * rates.output +
      row.cacheRead * (cacheRead ?? 0) +
      row.cacheWrite * (cacheWrite ?? 0),
  );
  return costs.reduce((sum, cost) => sum + cost, 0) / PER_TOKENS;
}
