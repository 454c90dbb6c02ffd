import { z } from 'zod';
import { withFileLock } from './file-lock.js';
import { readPrivateJson, writePrivateJson } from './private-file.js';
import type { ListedModel } from './remote-catalogue.js';

const Listed = z.object({
  id: z.string(),
  name: z.string().optional(),
  contextWindow: z.number().optional(),
  maxTokens: z.number().optional(),
  input: z
    .array(z.enum(['text', 'image']))
    .readonly()
    .optional(),
});
const ModelsStore = z.record(z.string(), z.object({ fetchedAt: z.number(), models: z.array(Listed) }));
export type ModelsStore = z.output<typeof ModelsStore>;

/** The catalogues that were fetched last, by provider. Only a cache: when it is damaged, the next refresh replaces it. */
export async function readModelsStore(path: string): Promise<ModelsStore> {
  const value = await readPrivateJson(path).catch(() => undefined);
  return ModelsStore.safeParse(value).data ?? {};
}

export async function storeCatalogue(path: string, provider: string, models: ListedModel[]): Promise<ModelsStore> {
  return withFileLock(path, async () => {
    const store: ModelsStore = { ...(await readModelsStore(path)), [provider]: { fetchedAt: Date.now(), models } };
    await writePrivateJson(path, store);
    return store;
  });
}
