import { textTokens } from '../agent/tokens.js';
import type { AssistantMessage, CacheRetention, Model, Prices, Usage } from '../types.js';
import type { StreamPart } from './language-model.js';

/** What a provider tells of the tokens of an answer. */
export type Told = Pick<Extract<StreamPart, { type: 'finish' }>, 'usage' | 'providerMetadata'>;

/** Tokens and their price; without arguments an answer that cost nothing. */
export function readUsage(model?: Model, told?: Told, retention?: CacheRetention): Usage {
  const { inputTokens, outputTokens } = told?.usage ?? {};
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
  const total = billed(told) ?? cost.input + cost.output + cost.cacheRead + cost.cacheWrite;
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
function billed(told: Told | undefined): number | undefined {
  const usage = told?.providerMetadata?.openrouter?.usage;
  const cost = typeof usage === 'object' && usage !== null && 'cost' in usage ? usage.cost : undefined;
  return typeof cost === 'number' ? cost : undefined;
}

type Counts<Name extends string> = Partial<Record<Name, number>>;
interface RawEvent {
  message?: {
    usage?: Counts<'input_tokens' | 'cache_read_input_tokens' | 'cache_creation_input_tokens' | 'output_tokens'>;
  };
  usageMetadata?: Counts<'promptTokenCount' | 'cachedContentTokenCount' | 'candidatesTokenCount'>;
}

/** What two formats tell while the answer is still written. The packages keep it until the end, which may never come. */
export function usageSoFar(event: unknown): Told | undefined {
  const { message, usageMetadata: google } = (event ?? {}) as RawEvent;
  const claude = message?.usage;
  if (claude) {
    const { input_tokens = 0, cache_read_input_tokens: read = 0, cache_creation_input_tokens: write = 0 } = claude;
    return told(input_tokens + read + write, claude.output_tokens, read, write);
  }
  return google && told(google.promptTokenCount, google.candidatesTokenCount, google.cachedContentTokenCount);
}

/** How long an answer became is told at its end. Of one that was cut off, what came of it is counted. */
export function withHeard(told: Told | undefined, content: AssistantMessage['content']): Told | undefined {
  if (!told) return undefined;
  const heard = content.map((part) => {
    if (part.type === 'toolCall') return JSON.stringify(part.arguments);
    return part.type === 'text' ? part.text : part.thinking;
  });
  const { outputTokens } = told.usage;
  const total = Math.max(outputTokens.total ?? 0, textTokens(heard.join('')));
  return { ...told, usage: { ...told.usage, outputTokens: { ...outputTokens, total } } };
}

const told = (input?: number, output?: number, cacheRead?: number, cacheWrite?: number): Told => ({
  usage: {
    inputTokens: { total: input, noCache: undefined, cacheRead, cacheWrite },
    outputTokens: { total: output, text: undefined, reasoning: undefined },
  },
});
