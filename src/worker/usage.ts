import type { UsageSchema } from '../contracts/executions/analysis.js';

const counts = ['input', 'output', 'cacheRead', 'cacheWrite', 'totalTokens'] as const;

/** What the runtime counted, as evidence; nothing for an answer that used nothing, or for what is no count. */
export function readUsage(value: unknown): UsageSchema | undefined {
  const usage = (value ?? {}) as Partial<UsageSchema> & { cost?: { total?: unknown } };
  if (!counts.every((name) => isAmount(usage[name])) || usage.totalTokens === 0) return undefined;
  const { input, output, cacheRead, cacheWrite, totalTokens } = usage as UsageSchema;
  const total = usage.cost?.total;
  return {
    input,
    output,
    cacheRead,
    cacheWrite,
    totalTokens,
    estimatedUSD: isAmount(total) && total > 0 ? total : null,
  };
}

const isAmount = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0;
