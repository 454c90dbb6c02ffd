import { z } from 'zod';
import { trimmedText } from '../text.js';
import { ProviderIdSchema } from './provider.js';

/** One page of a provider's models; without a provider, that of the default tier. */
export const ModelListSchema = z.strictObject({
  provider: ProviderIdSchema.optional(),
  query: trimmedText(0, 80).optional(),
  cursor: trimmedText(0, 40).optional(),
  limit: z.int().min(1).max(50).optional(),
});
export type ModelListSchema = z.output<typeof ModelListSchema>;
