import type { PricingResultSchema } from '../../../contracts/executions/pricing.js';
import { ask, type Bridge } from '../../shared/bridge.js';
import type { Tell } from './evidence.js';
import { pause } from './in-time.js';

const EVERY_MS = 1_500;

/** Has the price of a finished execution checked, and waits for the result. */
export async function followPrice(api: Bridge, executionId: string, signal: AbortSignal, tell: Tell): Promise<void> {
  tell({ priceError: undefined });
  try {
    for (let refresh = true; !signal.aborted; ) {
      const price: PricingResultSchema = await ask(api, 'execution.pricing', { executionId, refresh });
      tell({ price });
      if (price.status === 'verified' || price.status === 'unavailable') return;
      refresh = price.status === 'idle';
      if (!refresh) await pause(EVERY_MS, signal);
    }
  } catch (failure) {
    tell({ priceError: (failure as Error).message });
  }
}
