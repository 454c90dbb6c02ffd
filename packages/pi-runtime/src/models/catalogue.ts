import type { Model } from '../types.js';
import { answersInText, builtInModels, describeModel } from './built-in-models.js';
import { withOwnModels } from './models-file.js';
import type { OwnProvider } from './models-file-schema.js';
import { CODEX, PROVIDERS } from './provider-list.js';
import type { ListedModel } from './remote-catalogue.js';

/** One provider's models: the built-in ones, then what the provider itself has listed, then the user's own. */
export function buildCatalogue(
  id: string,
  fetched: readonly ListedModel[] = [],
  own: OwnProvider | undefined = undefined,
): Model[] {
  const provider = PROVIDERS.find((known) => known.id === id);
  if (!provider) return withOwnModels(id, [], own);
  // What a subscription may use depends on the account, so its own list is the whole list.
  const builtIn = id === CODEX && fetched.length > 0 ? [] : builtInModels(provider);
  const models = new Map(builtIn.map((model) => [model.id, model]));
  for (const listed of fetched) {
    if (!answersInText(listed.id)) continue;
    models.set(listed.id, { ...(models.get(listed.id) ?? describeModel(provider, listed.id)), ...listed });
  }
  return withOwnModels(id, [...models.values()], own);
}
