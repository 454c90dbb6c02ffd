import { takingTurns } from './taking-turns.js';
import type { Wire } from './wire.js';

export const mistralWire: Wire = {
  async open(settings, model) {
    const { createMistral } = await import('@ai-sdk/mistral');
    return createMistral(settings)(model.id);
  },
  arrange: takingTurns,
  options: ({ thinking, maxTokens }) => ({
    maxOutputTokens: maxTokens,
    ...(thinking && { providerOptions: { mistral: { reasoningEffort: thinking === 'off' ? 'none' : 'high' } } }),
  }),
};
