import { longestAnswer } from './longest-answer.js';
import { THINKING_TOKENS, thinksByBudget } from './thinking.js';
import type { Wire, WireRequest } from './wire.js';

export const anthropicWire: Wire = {
  async open(settings, model) {
    const { createAnthropic } = await import('@ai-sdk/anthropic');
    return createAnthropic(settings)(model.id);
  },
  imagesInToolResults: () => true,
  cacheMark: (retention) => ({
    anthropic: { cacheControl: { type: 'ephemeral', ...(retention === 'long' && { ttl: '1h' }) } },
  }),
  options(request) {
    const { model, maxTokens = longestAnswer(model), thinking } = request;
    if (!thinking) return { maxOutputTokens: maxTokens };
    if (thinking === 'off') {
      return { maxOutputTokens: maxTokens, providerOptions: { anthropic: { thinking: { type: 'disabled' } } } };
    }
    if (model.id.includes('claude-') && !thinksByBudget(model)) {
      return {
        maxOutputTokens: maxTokens,
        providerOptions: {
          anthropic: {
            effort: thinking === 'minimal' ? 'low' : thinking,
            thinking: { type: 'adaptive', display: 'summarized', ...(!UNBOUND.test(model.id) && DROP_CHANGED) },
          },
        },
      };
    }
    // The package adds the budget to the limit of the answer; together they must fit the model. Another budget costs
    // the cached conversation, so it must not follow each small change of the limit.
    let budgetTokens = Math.min(THINKING_TOKENS[thinking], Math.floor(longestAnswer(model) / 2));
    while (budgetTokens > maxTokens / 2) budgetTokens = Math.floor(budgetTokens / 2);
    if (budgetTokens < 1024 || continuesWithoutThinking(request)) return { maxOutputTokens: maxTokens };
    return {
      maxOutputTokens: maxTokens - budgetTokens,
      providerOptions: { anthropic: { thinking: { type: 'enabled', budgetTokens } } },
    };
  },
};

/**
 * All later models refuse thinking whose preceding text has changed since. System prompt and tools do change between the
 * runs of a conversation, so the provider is asked to drop such thinking instead.
 */
const UNBOUND = /claude-([1-3]|[a-z]+-4|[a-z]+-5(-\d{8})?$)/;
const DROP_CHANGED = { blockBinding: { prefixMismatchBehavior: 'drop_block' } };

/** With a budget, a tool loop must go on as it began: thinking cannot start between a call and its result. */
function continuesWithoutThinking({ prompt }: WireRequest): boolean {
  const at = prompt.findLastIndex(({ role }) => role === 'assistant');
  const answer = prompt[at];
  // After a run that was stopped in a call, the user's words stand behind its result.
  const isLoop = prompt.slice(at + 1).some(({ role }) => role === 'tool');
  return isLoop && answer?.role === 'assistant' && answer.content[0]?.type !== 'reasoning';
}
