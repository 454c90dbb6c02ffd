import { THINKING_TOKENS } from './thinking.js';
import type { Wire } from './wire.js';

export const googleWire: Wire = {
  async open(settings, model) {
    const { createGoogleGenerativeAI } = await import('@ai-sdk/google');
    return createGoogleGenerativeAI(settings)(model.id);
  },
  imagesInToolResults: true,
  options({ model, thinking, maxTokens }) {
    if (!thinking) return { maxOutputTokens: maxTokens };
    const amount =
      thinking === 'off' || /gemini-[12]/.test(model.id)
        ? { thinkingBudget: THINKING_TOKENS[thinking] }
        : { thinkingLevel: thinking };
    const thinkingConfig = { includeThoughts: thinking !== 'off', ...amount };
    return { maxOutputTokens: maxTokens, providerOptions: { google: { thinkingConfig } } };
  },
};
