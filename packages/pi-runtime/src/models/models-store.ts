import { isRecord } from '../json.js';
import { withFileLock } from './file-lock.js';
import { readPrivateJson, writePrivateJson } from './private-file.js';
import type { ListedModel } from './remote-catalogue.js';

interface FetchedCatalogue {
  readonly fetchedAt: number;
  readonly models: readonly ListedModel[];
}
export type ModelsStore = Readonly<Partial<Record<string, FetchedCatalogue>>>;

/** The catalogues that were fetched last, by provider. Only a cache: what is damaged, the next refresh replaces. */
export async function readModelsStore(path: string): Promise<ModelsStore> {
  const value = await readPrivateJson(path).catch(() => undefined);
  const entries = Object.entries(isRecord(value) ? value : {});
  return Object.fromEntries(entries.filter((entry): entry is [string, FetchedCatalogue] => isCatalogue(entry[1])));
}

const isCatalogue = (value: unknown): value is FetchedCatalogue =>
  isRecord(value) &&
  typeof value.fetchedAt === 'number' &&
  Array.isArray(value.models) &&
  value.models.every((model) => isRecord(model) && typeof model.id === 'string');

export async function storeCatalogue(path: string, provider: string, models: ListedModel[]): Promise<ModelsStore> {
  return withFileLock(path, async () => {
    const store: ModelsStore = { ...(await readModelsStore(path)), [provider]: { fetchedAt: Date.now(), models } };
    await writePrivateJson(path, store);
    return store;
  });
}
