/*
 * Turns an id, an alias and a text, whichever are given, into one list of matching entities
 * without duplicates. Ids named directly come before those found by text. The ids are then
 * hydrated into records, and a reply that is too large is shortened before it goes out.
 */
import type { OntologyResolveInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { ResolutionSchema } from '../../contracts/ontology/ontology-records.js';
import type { Database } from '../../kernel/database/database.js';
import { entityOfAlias, hydrateEntities, now } from './entities.js';
import { dropLast, excessOf, fitsReply, shortenEntity } from './fitting.js';
import { textFilter } from './text-filter.js';

const MAX_FOUND = 25;

/** Finds things by id, by what another system calls them, or by a text. */
export function resolve(database: Database, { id, alias, query }: OntologyResolveInputSchema): ResolutionSchema {
  const named = [id, alias && entityOfAlias(database, alias)].filter((found) => found !== undefined);
  const ids = [...new Set([...named, ...(query === undefined ? [] : idsWith(database, query))])];
  const matches = hydrateEntities(database, ids, now());
  // Only a single match is exact, even if it was found by a mere text; with two or more,
  // exactMatch is null.
  const [first, ...others] = matches;
  return fitted({
    resolved: matches.length > 0,
    exactMatch: first && others.length === 0 ? first : null,
    matches,
  });
}

function idsWith(database: Database, query: string): string[] {
  const { condition, values } = textFilter(query, ['id', 'name', 'summary']);
  return database
    .all<{ id: string }>(
      `SELECT id FROM ontology_entities e WHERE ${condition} ORDER BY id LIMIT ${MAX_FOUND}`,
      ...values,
    )
    .map(({ id }) => id);
}

function fitted(resolution: ResolutionSchema): ResolutionSchema {
  if (fitsReply(resolution)) return resolution;
  const matches = resolution.matches.map((match) => shortenEntity(match, { summary: 80, aliases: 2, supersededBy: 2 }));
  const shorter = { ...resolution, matches };
  const { exactMatch } = resolution;
  // exactMatch is still whole at this point. Where there is one, the list has just that entry and
  // cannot get shorter, so cutting exactMatch is the last resort.
  if (dropLast(matches, excessOf(shorter), 1) <= 0 || !exactMatch) return shorter;
  return { ...shorter, exactMatch: shortenEntity(exactMatch, { summary: 160, aliases: 4, supersededBy: 3 }) };
}
