import { z } from 'zod';
import { APIS, type Model } from '../types.js';
import { readPrivateJson } from './private-file.js';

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

/** The user's own `models.json`: other addresses and formats for known providers, and models that no list has. */
export async function readModelsFile(path: string | undefined): Promise<ReadonlyMap<string, OwnProvider>> {
  const value = path === undefined ? undefined : await readPrivateJson(path);
  if (value === undefined) return new Map();
  const { data, error } = ModelsFile.safeParse(value);
  if (error) throw new Error(`${path} cannot be used.\n${z.prettifyError(error)}`);
  return new Map(Object.entries(data.providers));
}

/** One provider's models as the user wants them: addresses and format for all, own models added or in place of others. */
export function withOwnModels(provider: string, models: readonly Model[], own: OwnProvider | undefined): Model[] {
  if (!own) return [...models];
  const [first] = models;
  const baseUrl = own.baseUrl ?? first?.baseUrl;
  const api = own.api ?? first?.api;
  if (!baseUrl || !api) throw new Error(`models.json must give "baseUrl" and "api" for the provider "${provider}".`);
  const reached = new Map(models.map((model) => [model.id, { ...model, baseUrl, api }]));
  for (const { name, ...model } of own.models) {
    reached.set(model.id, { provider, name: name ?? model.id, baseUrl, api, ...model });
  }
  return [...reached.values()];
}
