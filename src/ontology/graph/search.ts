/*
 * Finds the things that pass all given filters and returns one page of them with the total. The
 * filters become a single SQL condition, which serves both the count and the page. The ids found
 * are hydrated into records; if the page is too large for a reply, records are first shortened and
 * then dropped from its end.
 */
import type { OntologySearchInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { EntityRecordSchema, SearchPageSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { hydrateEntities, now } from './entities.js';
import { fitsReply, shortenEntity } from './fitting.js';
import { supersededAt } from './tables.js';
import { type Filter, textFilter } from './text-filter.js';

/** A page of the things that pass all filters, the most recently updated first. */
export function search(database: Database, input: OntologySearchInputSchema): SearchPageSchema {
  // One moment for the filter and the records, so both judge by the same time what is superseded.
  const time = now();
  const { limit, offset } = input;
  const { condition, values } = filterOf(input, time);
  const passing = `FROM ontology_entities e WHERE ${condition}`;
  const total = database.get<{ total: number }>(`SELECT count(*) AS total ${passing}`, ...values)?.total ?? 0;
  const found = database.all<{ id: string }>(
    `SELECT e.id ${passing} ORDER BY e.updated_at DESC, e.id LIMIT ? OFFSET ?`,
    ...[...values, limit, offset],
  );
  const ids = found.map(({ id }) => id);

  const pageOf = (items: EntityRecordSchema[]): SearchPageSchema => {
    // Counted from the items really kept. If 20 were found at offset 0 and 14 fit, the next page
    // starts at 14 and the six dropped ones are not lost.
    const nextOffset = offset + items.length < total ? offset + items.length : null;
    return { items, total, nextOffset, complete: nextOffset === null };
  };
  let page = pageOf(hydrateEntities(database, ids, time));
  if (fitsReply(page)) return page;
  page = pageOf(page.items.map((item) => shortenEntity(item, { summary: 80, aliases: 1, supersededBy: 2 })));
  // One item stays in any case, so that nextOffset moves on and a caller cannot get stuck on a
  // page.
  while (!fitsReply(page) && page.items.length > 1) page = pageOf(page.items.slice(0, -1));
  return page;
}

function filterOf(input: OntologySearchInputSchema, time: string): Filter {
  const { query, kinds = [], domain, namespace, severity, includeSupersededKnowledge } = input;
  const filters: Filter[] = [];
  const add = (condition: string, ...values: string[]) => filters.push({ condition, values });
  if (query) filters.push(textFilter(query, ['id', 'name', 'summary', 'attributes_json']));
  if (kinds.length > 0) add('e.kind IN (SELECT value FROM json_each(?))', JSON.stringify(kinds));
  if (domain) add('e.kind IN (SELECT kind FROM ontology_kinds WHERE domain = ?)', domain);
  if (namespace) add('e.id IN (SELECT entity_id FROM ontology_aliases WHERE namespace = ?)', namespace);
  if (severity) {
    add('EXISTS (SELECT 1 FROM ontology_observations o WHERE o.entity_id = e.id AND o.severity = ?)', severity);
  }
  // The condition takes the time twice. Values are joined in the order of their conditions, so
  // each add must pass its own in the order of its placeholders.
  if (!includeSupersededKnowledge) add(`NOT ${supersededAt('e.id', '?')}`, time, time);
  // Without any filter, TRUE keeps the WHERE clause valid and lets everything pass.
  return {
    condition: filters.map(({ condition }) => condition).join(' AND ') || 'TRUE',
    values: filters.flatMap(({ values }) => values),
  };
}
