import { groupBy } from '../../kernel/group.js';
import type { KnownEntity } from './known-entities.js';
import { weightedTerms } from './weighted-terms.js';

/**
 * Puts the things first whose texts share most words with the request, and otherwise keeps their order. A list that is
 * no longer than the maximum comes back as it is.
 */
export function selectCandidates(
  request: string,
  entities: readonly KnownEntity[],
  maximum?: number,
): readonly KnownEntity[] {
  if (maximum !== undefined && entities.length <= maximum) return entities;
  const scoreOf = weightedTerms(termsOf(request.toLowerCase()));
  const ranked = [...groupBy(entities, ({ text }) => scoreOf(text))].sort(([left], [right]) => right - left);
  return ranked.flatMap(([, equal]) => equal).slice(0, maximum);
}

const WORD = 4;
const HAN_CHARACTER = 1;

/** Chinese has no blanks between its words, so two characters together count as one. */
function termsOf(request: string): Map<string, number> {
  const terms = new Map<string, number>();
  for (const [word] of request.matchAll(/[a-z0-9_.-]{2,}/g)) terms.set(word, WORD);
  for (const [run] of request.matchAll(/\p{Script=Han}+/gu)) {
    for (const character of run) terms.set(character, HAN_CHARACTER);
    for (let at = 0; at + 2 <= run.length; at++) terms.set(run.slice(at, at + 2), WORD);
  }
  return terms;
}
