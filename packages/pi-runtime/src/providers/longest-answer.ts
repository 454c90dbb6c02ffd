import type { Model } from '../types.js';

/** How much of the window an answer may take, in tokens. The limit of some models would leave no room for a question. */
export const longestAnswer = ({ maxTokens, contextWindow }: Model): number =>
  Math.min(maxTokens, Math.floor(contextWindow / 2));
