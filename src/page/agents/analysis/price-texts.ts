/*
 * Puts prices into words for the chapters: an amount with six decimals and no currency sign, and
 * an explanation in the chosen language.
 */
import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import type { Say } from './language.js';

export const usd = (amount: number): string => amount.toFixed(6);

/** How the price was found, or how it will be. */
export function priceExplanation(price: PricingResultSchema | undefined, say: Say): string {
  if (!price) {
    return say(
      'Current official pricing is checked by the configured default model after execution. Verification usage is separate.',
      '執行結束後，由預設模型查證目前官方價格；查價用量獨立計算。',
    );
  }
  // Without a Chinese explanation the original one follows a label.
  return say(price.explanation, price.explanationZh ?? `原始查價說明：${price.explanation}`);
}
