import { z } from 'zod';
import { APIS } from '../types.js';

const price = z.number().min(0);

const OwnModel = z.strictObject({
  id: z.string().min(1),
  name: z.string().optional(),
  reasoning: z.boolean().default(false),
  input: z.array(z.enum(['text', 'image'])).default(['text']),
  contextWindow: z.int().positive().default(128_000),
  maxTokens: z.int().positive().default(16_384),
  cost: z
    .strictObject({ input: price, output: price, cacheRead: price, cacheWrite: price })
    .default({ input: 0, output: 0, cacheRead: 0, cacheWrite: 0 }),
});

const OwnProvider = z.strictObject({
  baseUrl: z
    .url({ protocol: /^https?$/ })
    .transform((url) => url.replace(/\/+$/, ''))
    .optional(),
  api: z.enum(APIS).optional(),
  models: z.array(OwnModel).default([]),
});
export type OwnProvider = z.output<typeof OwnProvider>;

const ModelsFile = z.strictObject({ providers: z.record(z.string(), OwnProvider).default({}) });

/** Gives what the file says of each provider. Unknown words are refused: a misspelt one would be missed only in use. */
export function checkModelsFile(path: string, value: unknown): ReadonlyMap<string, OwnProvider> {
  const { data, error } = ModelsFile.safeParse(value);
  if (error) throw new Error(`${path} cannot be used.\n${z.prettifyError(error)}`);
  return new Map(Object.entries(data.providers));
}
