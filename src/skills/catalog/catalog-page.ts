import { RESOURCE_TOOL_NAMES } from '../../contracts/agents/resource-selection.js';
import { Refusal } from '../../contracts/operation.js';
import { jsonBytes } from '../../contracts/request.js';
import type { CatalogPageSchema } from '../../contracts/skills/catalog.js';
import type { CatalogEntry } from './catalog-entries.js';

const MAX_BYTES = 7_500;

/** As many entries from `offset` on as a page holds. */
export function catalogPage(entries: readonly CatalogEntry[], offset: number): CatalogPageSchema {
  const page: CatalogPageSchema = {
    tools: [...RESOURCE_TOOL_NAMES],
    plugins: [],
    skills: [],
    connections: [],
    nextOffset: null,
  };
  for (const [index, { list, entry }] of entries.slice(offset).entries()) {
    const listed: unknown[] = page[list];
    listed.push(entry);
    if (jsonBytes(page) <= MAX_BYTES) continue;
    listed.pop();
    if (index === 0) throw new Refusal('INVALID_REQUEST', 'Resource metadata exceeds the catalog page limit.');
    return { ...page, nextOffset: offset + index };
  }
  return page;
}
