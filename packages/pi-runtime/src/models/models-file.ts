import type { Model } from '../types.js';
import type { OwnProvider } from './models-file-schema.js';
import { readPrivateJson } from './private-file.js';

/** The user's own `models.json`: other addresses and formats for known providers, and models that no list has. */
export async function readModelsFile(path: string | undefined): Promise<ReadonlyMap<string, OwnProvider>> {
  if (path === undefined) return new Map();
  const value = await readPrivateJson(path);
  if (value === undefined) return new Map();
  const { checkModelsFile } = await import('./models-file-schema.js'); // brings a library that takes long to load
  return checkModelsFile(path, value);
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
