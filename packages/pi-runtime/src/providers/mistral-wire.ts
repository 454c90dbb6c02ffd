import type { Wire } from './wire.js';

export const mistralWire: Wire = {
  async open(settings, model) {
    const { createMistral } = await import('@ai-sdk/mistral');
    return createMistral(settings)(model.id);
  },
  // The user may not speak right after a tool in this format.
  arrange: (prompt) =>
    prompt.flatMap((message, at) =>
      message.role === 'user' && prompt[at - 1]?.role === 'tool'
        ? [{ role: 'assistant', content: [{ type: 'text', text: 'I have the results.' }] }, message]
        : [message],
    ),
  options: ({ thinking, maxTokens }) => ({
    maxOutputTokens: maxTokens,
    ...(thinking && { providerOptions: { mistral: { reasoningEffort: thinking === 'off' ? 'none' : 'high' } } }),
  }),
};
