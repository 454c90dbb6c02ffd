import { mergedCalls } from './merged-calls.js';
import { openrouterBody } from './openrouter-body.js';
import type { Wire } from './wire.js';

export const openrouterWire: Wire = {
  async open(settings, model, prompt) {
    const { createOpenRouter } = await import('@openrouter/ai-sdk-provider');
    return createOpenRouter({
      ...settings,
      fetch: openrouterBody(prompt, mergedCalls(withinCredit(settings.fetch))),
      compatibility: 'strict',
    }).chat(model.id);
  },
  // Other makers' models cache by themselves; marks would only cost them a write.
  cacheMark: (retention, model) =>
    /^~?anthropic\//.test(model.id)
      ? { openrouter: { cacheControl: { type: 'ephemeral', ...(retention === 'long' && { ttl: '1h' }) } } }
      : undefined,
  options: ({ thinking, maxTokens }) => ({
    maxOutputTokens: maxTokens,
    providerOptions: {
      openrouter: {
        ...(thinking && { reasoning: { effort: thinking === 'off' ? 'none' : thinking } }),
      },
    },
  }),
};

/** Fewer would end most answers early. */
const LEAST_TOKENS = 2000;

/**
 * Asks again for a shorter answer where the account's credit would not pay for the longest that the model can give: it
 * is refused for that, though most answers take a small part of it.
 */
function withinCredit(fetch: typeof globalThis.fetch): typeof globalThis.fetch {
  return async (input, init) => {
    const response = await fetch(input, init);
    if (response.status !== 402 || typeof init?.body !== 'string') return response;
    const refusal = await response.text();
    const max_tokens = Number(/can only afford (\d+)/.exec(refusal)?.[1] ?? 0);
    if (max_tokens < LEAST_TOKENS) return new Response(refusal, response);
    return fetch(input, { ...init, body: JSON.stringify({ ...JSON.parse(init.body), max_tokens }) });
  };
}
