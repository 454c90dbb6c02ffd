import type { OntologyAliasSchema } from '../../contracts/ontology/ontology-inputs.js';
import { groupBy } from '../../kernel/group.js';
import { remembered } from '../../kernel/remembered.js';
import type { KnownEntity } from '../graph/known-entities.js';

export interface AliasMatch {
  readonly entityId: string;
  /** As it is stored. The thing's own name has the namespace "name". */
  readonly alias: OntologyAliasSchema;
}

type Named = Pick<KnownEntity, 'id' | 'name' | 'aliases'>;
interface Term extends AliasMatch {
  readonly place: number;
}

/** The thing that the task calls by an alias or its name. Of several, the longest says most, then the first. */
export function findDeterministicAliasInPrompt(task: string, entities: readonly Named[]): AliasMatch | undefined {
  const request = task.toLowerCase();
  const isInRequest = matchesTermInRequest(request);
  const terms = termsOf(entities);
  let best: Term | undefined;
  for (const beginning of beginningsIn(request)) {
    for (const term of terms.get(beginning) ?? []) {
      if (isBetter(term, best) && isInRequest(term.alias.value)) best = term;
    }
  }
  return best && { entityId: best.entityId, alias: best.alias };
}

/** Other things of the same name: the task may mean one of those. */
export function namesakes<Thing extends Named>({ entityId, alias }: AliasMatch, entities: readonly Thing[]): Thing[] {
  const name = spelled(alias.value);
  const terms = termsOf(entities).get(name.slice(0, SHORTEST)) ?? [];
  const ids = new Set(terms.filter((term) => spelled(term.alias.value) === name).map((term) => term.entityId));
  return entities.filter(({ id }) => id !== entityId && ids.has(id));
}

const spelled = (value: string) => value.trim().toLowerCase();

const isBetter = (term: Term, best: Term | undefined): boolean => {
  const longer = term.alias.value.length - (best?.alias.value.length ?? 0);
  return longer > 0 || (longer === 0 && term.place < (best?.place ?? 0));
};

const SHORTEST = 3;
const SHORTEST_HAN = 2;

/**
 * Tells of a term whether the request, in lower case, contains it: between other letters and digits it means something
 * else. Chinese has no blanks between its words, so those are found anywhere.
 */
export function matchesTermInRequest(request: string): (term: string) => boolean {
  const words = new Set(request.match(/[a-z0-9]+/g));
  return (given) => {
    const term = given.trim().toLowerCase();
    if (/\p{Script=Han}/u.test(term)) return term.length >= SHORTEST_HAN && request.includes(term);
    if (term.length < SHORTEST) return false;
    // Thousands can begin alike, and looking for each in a long request would take a second.
    if (term.match(/[a-z0-9]+/g)?.some((word) => !words.has(word))) return false;
    for (let at = request.indexOf(term); at >= 0; at = request.indexOf(term, at + 1)) {
      if (isApart(request[at - 1]) && isApart(request[at + term.length])) return true;
    }
    return false;
  };
}

const isApart = (neighbour: string | undefined): boolean => neighbour === undefined || !/[a-z0-9]/.test(neighbour);

function beginningsIn(request: string): ReadonlySet<string> {
  const found = new Set<string>();
  for (let at = 0; at < request.length; at++) {
    found.add(request.slice(at, at + SHORTEST_HAN)).add(request.slice(at, at + SHORTEST));
  }
  return found;
}

/**
 * All names and aliases by how they begin. The list stays the same object as long as the graph does, and 60,000 names take a
 * while.
 */
const termsOf = remembered((entities: readonly Named[]): ReadonlyMap<string, readonly Term[]> => {
  const all = entities
    .flatMap(({ id, name, aliases }) =>
      [...aliases, { namespace: 'name', value: name }].map((alias) => ({ entityId: id, alias })),
    )
    .map((term, place) => ({ ...term, place }));
  return groupBy(all, ({ alias }) => spelled(alias.value).slice(0, SHORTEST));
});
