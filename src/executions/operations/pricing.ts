import { pricing as family } from '../../contracts/executions/pricing.js';
import { serve } from '../../contracts/serve.js';
import type { ExecutionPricing } from '../pricing/execution-pricing.js';

export const pricingHandlers = ({ pricing }: { readonly pricing: Pick<ExecutionPricing, 'get'> }) =>
  serve(family, { 'execution.pricing': (request) => pricing.get(request) });
