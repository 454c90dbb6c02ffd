import type { Bridge } from './bridge.js';
import type { Data } from './operations.js';
import { pagesOf } from './read-pages.js';

/** All that agents can be given: tools, packages, skills and accounts. */
export type ResourceCatalog = Omit<Data<'global.resources.catalog'>, 'nextOffset'>;

export async function loadGlobalResourceCatalog(api: Bridge, signal?: AbortSignal): Promise<ResourceCatalog> {
  const catalog: ResourceCatalog = { tools: [], plugins: [], skills: [], connections: [] };
  const incomplete = 'Resource catalog changed. Refresh and retry.';
  for await (const page of pagesOf(api, 'global.resources.catalog', {}, { signal, incomplete })) {
    catalog.tools = page.tools;
    catalog.unavailable = page.unavailable;
    catalog.plugins.push(...page.plugins);
    catalog.skills.push(...page.skills);
    catalog.connections.push(...page.connections);
  }
  return catalog;
}
