import type { CacheRetention, Model, Prices, Usage } from '../types.js';
import type { StreamPart } from './language-model.js';

/** Tokens and their price; without arguments an answer that cost nothing. */
export function readUsage(
  model?: Model,
  finish?: Extract<StreamPart, { type: 'finish' }>,
  retention?: CacheRetention,
): Usage {
  const { inputTokens, outputTokens } = finish?.usage ?? {};
  const cacheRead = inputTokens?.cacheRead ?? 0;
  const cacheWrite = inputTokens?.cacheWrite ?? 0;
  const input = Math.max(0, (inputTokens?.total ?? 0) - cacheRead - cacheWrite);
  const output = outputTokens?.total ?? 0;
  const prices = model?.longCost?.findLast(({ above }) => (inputTokens?.total ?? 0) > above)?.cost ?? model?.cost;
  const price = (tokens: number, kind: keyof Prices) => (tokens * (prices?.[kind] ?? 0)) / 1_000_000;
  const cost = {
    input: price(input, 'input'),
    output: price(output, 'output'),
    cacheRead: price(cacheRead, 'cacheRead'),
    // Price lists have the write for five minutes. For an hour, this format's provider takes twice the price of input.
    cacheWrite:
      model?.api === 'anthropic-messages' && retention === 'long'
        ? 2 * price(cacheWrite, 'input')
        : price(cacheWrite, 'cacheWrite'),
  };
  const total = billed(finish) ?? cost.input + cost.output + cost.cacheRead + cost.cacheWrite;
  return {
    input,
    output,
    cacheRead,
    cacheWrite,
    totalTokens: input + output + cacheRead + cacheWrite,
    cost: { ...cost, total },
  };
}

/** One provider tells what it charged, which beats every price list. */
function billed(finish: Extract<StreamPart, { type: 'finish' }> | undefined): number | undefined {
  const usage = finish?.providerMetadata?.openrouter?.usage;
  const cost = typeof usage === 'object' && usage !== null && 'cost' in usage ? usage.cost : undefined;
  return typeof cost === 'number' ? cost : undefined;
}
