import { createHash } from 'node:crypto';
import type { OntologyCandidatesInputSchema } from '../../contracts/ontology/ontology-inputs.js';
import type { CandidatePageSchema } from '../../contracts/ontology/ontology-records.js';
import { OntologyError } from '../ontology-error.js';
import type { KnownEntity } from './known-entities.js';
import { selectCandidates } from './select-candidates.js';

const PAGE = 12;

/** The things that may answer a request, the likeliest first, a page at a time. */
export function candidatePage(
  { request, cursor }: OntologyCandidatesInputSchema,
  entities: readonly KnownEntity[],
): CandidatePageSchema {
  const catalog = selectCandidates(request, entities);
  if (cursor === undefined) return catalogPage(request, catalog, 0);
  const [revision = '', offset] = cursor.split('.');
  if (revision !== revisionOf(request, catalog) || Number(offset) >= catalog.length) {
    throw new OntologyError(
      'ONTOLOGY_INVALID_INPUT',
      'Candidate catalog changed or cursor is invalid. Restart ontology.candidates with the original request and no cursor.',
    );
  }
  return catalogPage(request, catalog, Number(offset), revision);
}

/** The page after the one that lists a thing; none after the last. */
export function candidatesAfterEntity(
  request: string,
  entityId: string,
  entities: readonly KnownEntity[],
): CandidatePageSchema | undefined {
  const catalog = selectCandidates(request, entities);
  const position = catalog.findIndex(({ id }) => id === entityId);
  const start = (Math.floor(position / PAGE) + 1) * PAGE;
  return position < 0 || start >= catalog.length ? undefined : catalogPage(request, catalog, start);
}

function catalogPage(
  request: string,
  catalog: readonly KnownEntity[],
  offset: number,
  revision?: string,
): CandidatePageSchema {
  const end = offset + PAGE;
  const continued = () => ({ request, cursor: `${revision ?? revisionOf(request, catalog)}.${end}` });
  return {
    items: catalog.slice(offset, end).map(({ entry }) => JSON.parse(entry.toString('utf8', 1))),
    offset,
    total: catalog.length,
    nextInput: end < catalog.length ? continued() : null,
  };
}

/** Binds a cursor to the request and to the whole catalog: after any change of it, a page could repeat or miss things. */
function revisionOf(request: string, catalog: readonly KnownEntity[]): string {
  const hash = createHash('sha256').update(`[${JSON.stringify(request)},[`);
  for (const [at, { entry }] of catalog.entries()) hash.update(at === 0 ? entry.subarray(1) : entry);
  return hash.update(']]').digest('hex').slice(0, 16);
}
