import { z } from 'zod';
import { MAX_PRICE_NOTE_CHARS, PriceRatesSchema } from '../../contracts/executions/pricing.js';
import { text } from '../../contracts/text.js';
import { cutText } from '../../kernel/text.js';

const longNote = text(0, 10_000);

/** What the model found in the official source. */
const PriceVerificationSchema = z.strictObject({
  verified: z.boolean(),
  model: text(0, 200),
  rates: z.object(PriceRatesSchema.shape).nullable(),
  quote: text(0, MAX_PRICE_NOTE_CHARS),
  explanationZh: longNote.transform((note) => cutText(note, { units: MAX_PRICE_NOTE_CHARS })).optional(),
  explanation: longNote.transform((note) =>
    note.length > MAX_PRICE_NOTE_CHARS ? `${cutText(note, { units: MAX_PRICE_NOTE_CHARS - 1 })}…` : note,
  ),
});
type PriceVerificationSchema = z.output<typeof PriceVerificationSchema>;

export type ProvedPrice = PriceVerificationSchema & { readonly rates: PriceRatesSchema };

/** Takes nothing on trust: the rates must be those of this very model, and stand on words that the source contains. */
export function provedPrice(reply: string, model: string, source: string): ProvedPrice {
  const json = reply
    .trim()
    .replace(/^```(?:json)?/, '')
    .replace(/```$/, '');
  const price = PriceVerificationSchema.parse(JSON.parse(json));
  const { verified, rates, quote, explanation } = price;
  if (verified && rates && price.model === model && quote !== '' && source.includes(quote)) return { ...price, rates };
  throw new Error(explanation || 'The model could not substantiate exact prices from the official source.');
}
