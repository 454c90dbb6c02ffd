import { z } from 'zod';
import { UuidSchema } from '../identifiers.js';
import { type Family, LONG_WAIT_MS } from '../operation.js';
import { text } from '../text.js';
import { UsageSchema } from './analysis.js';

/** The longest quote or explanation. */
export const MAX_PRICE_NOTE_CHARS = 600;

const amount = z.number().min(0);
const note = text(0, MAX_PRICE_NOTE_CHARS);

/** In USD for a million tokens. Null: unknown, or of no matter. */
export const PriceRatesSchema = z.strictObject({
  /** For what did not come from the prompt cache. */
  input: amount,
  output: amount,
  cacheRead: amount.nullable(),
  cacheWrite: amount.nullable(),
});
export type PriceRatesSchema = z.output<typeof PriceRatesSchema>;

/** What the tokens of an execution cost by the official list, as far as that could be proved. */
export const PricingResultSchema = z.strictObject({
  status: z.enum(['idle', 'checking', 'verified', 'unavailable']),
  /** When the official source was asked. */
  checkedAt: z.string().nullable(),
  /** When these rates were first kept for other executions. */
  createdAt: z.iso.datetime().optional(),
  /** The rates were proved for another execution. */
  cacheHit: z.boolean().optional(),
  sourceUrl: z.string().nullable(),
  sourceHash: z.string().nullable(),
  model: z.string(),
  rates: PriceRatesSchema.nullable(),
  /** The words of the source that prove the rates. */
  quote: note,
  explanationZh: note.optional(),
  explanation: note,
  estimatedUSD: amount.nullable(),
  /** What the check itself has used. */
  verificationUsage: UsageSchema.nullable(),
  verifierModel: z.string().nullable(),
});
export type PricingResultSchema = z.output<typeof PricingResultSchema>;

export const PricingRequestSchema = z.strictObject({ executionId: UuidSchema, refresh: z.boolean().default(false) });
export type PricingRequestSchema = z.output<typeof PricingRequestSchema>;

export const pricing = {
  'execution.pricing': {
    summary:
      'Estimate the cost of a finished execution by current official list prices, which a model finds in the official source. A refresh starts the check; ask again without it for the result.',
    mutation: true,
    changes: 'own',
    agents: 'allowed',
    shows: 'nothing',
    patience: LONG_WAIT_MS,
    input: PricingRequestSchema,
    reply: PricingResultSchema,
    errors: [],
    constraints: [
      'refresh asks for an estimate and returns at once; poll with refresh false. Verified rates are reused for seven days from createdAt by executions with the same model and pricing conditions; otherwise the official source is fetched and the default model verifies the rates. Checks at the same time share one verification. Only model names, usage counts and the public price text are sent to the model. Every execution gets an amount of its own; cacheHit marks shared rates, which cost no new tokens. API executions also match in their requests and token tiers. Codex subscriptions are compared with the standard short-context API rates of the exact model, without long-context and regional uplifts: neither a charge nor an invoice. Missing or ambiguous prices stay unavailable. Saved results keep source address and hash, checkedAt, quote and rates.',
    ],
    examples: [`ruruvevev call execution.pricing '{"executionId":"EXECUTION_UUID"}'`],
  },
} as const satisfies Family;
