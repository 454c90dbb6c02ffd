import { THINKING_TOKENS } from './thinking.js';
import type { Wire } from './wire.js';

const EARLIER = /gemini-[12]/;

export const googleWire: Wire = {
  async open(settings, model) {
    const { createGoogleGenerativeAI } = await import('@ai-sdk/google');
    return createGoogleGenerativeAI(settings)(model.id);
  },
  // For earlier models the package puts them between the results, which have to follow each other.
  imagesInToolResults: ({ id }) => !EARLIER.test(id),
  options({ model, thinking, maxTokens }) {
    if (!thinking) return { maxOutputTokens: maxTokens };
    const amount =
      thinking === 'off' || EARLIER.test(model.id)
        ? { thinkingBudget: THINKING_TOKENS[thinking] }
        : { thinkingLevel: thinking };
    const thinkingConfig = { includeThoughts: thinking !== 'off', ...amount };
    return { maxOutputTokens: maxTokens, providerOptions: { google: { thinkingConfig } } };
  },
};
