import { mergedCalls } from './merged-calls.js';
import { openrouterBody } from './openrouter-body.js';
import type { Wire } from './wire.js';

export const openrouterWire: Wire = {
  async open(settings, model, prompt) {
    const { createOpenRouter } = await import('@openrouter/ai-sdk-provider');
    return createOpenRouter({
      ...settings,
      fetch: openrouterBody(prompt, mergedCalls(settings.fetch)),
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
