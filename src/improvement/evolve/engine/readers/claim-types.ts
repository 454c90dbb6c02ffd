import { compareUnits } from '../../../../kernel/collation.js';
import type { StepContext } from '../signals.js';
import { roundedRate } from '../values.js';
import type { Claim } from './claims.js';

/** The first type counts that has one of its words anywhere in the claim. */
const CLAIM_TYPES = [
  ['provide_fact', ['provide', 'what is', 'get', 'return', 'show']],
  ['calculate', ['difference', 'sum', 'calculate', 'how many', 'count']],
  ['compare', ['compare', 'difference between', 'versus', ' vs']],
  ['aggregate', ['total', 'all', 'list all', 'every']],
  ['identify_entity', ['identify', 'find', 'which', 'who is']],
  ['entity_property', ['status', 'date', 'name', 'owner', 'created', 'updated']],
  ['chain', ['then', 'after', 'using', 'next']],
  ['conditional', ['if', 'when', 'where', 'in case']],
] as const;

export type ClaimType = (typeof CLAIM_TYPES)[number][0] | 'other';
export type ClaimExample = Omit<Claim, 'score'>;

export function classifyClaim(claim: string): ClaimType {
  const text = claim.toLowerCase();
  return CLAIM_TYPES.find(([, words]) => words.some((word) => text.includes(word)))?.[0] ?? 'other';
}

interface ClaimTypes {
  readonly by_type: { readonly [Type in ClaimType]?: ClaimStatistics };
  /** The three with the lowest pass rates. */
  readonly weakest: (readonly [type: ClaimType, passRate: number])[];
}

export function analyzeClaimTypes({ signals }: Pick<StepContext, 'signals'>): ClaimTypes {
  const claims = new Map<ClaimType, Claim[]>();
  for (const graded of signals.ClaimReader?.all_claims ?? []) {
    const type = classifyClaim(graded.claim);
    claims.set(type, [...(claims.get(type) ?? []), graded]);
  }
  const types = [...claims]
    .sort(([left], [right]) => compareUnits(left, right))
    .map(([type, claims]) => [type, statisticsOf(claims)] as const);
  const weakest = types
    .map(([type, { pass_rate }]) => [type, pass_rate] as const)
    .sort(([, left], [, right]) => left - right)
    .slice(0, 3);
  return { by_type: Object.fromEntries(types), weakest };
}

type ClaimStatistics = ReturnType<typeof statisticsOf>;

function statisticsOf(claims: readonly Claim[]) {
  const total = claims.length;
  const fulfilled = claims.filter(({ score }) => score >= 1).length;
  const partial = claims.filter(({ score }) => score >= 0.5 && score < 1).length;
  const examples = claims
    .filter(({ score }) => !(score >= 0.5)) // no number counts as a failure
    .slice(0, 3)
    .map(({ score: _, ...example }): ClaimExample => example);
  const pass_rate = roundedRate((fulfilled + 0.5 * partial) / total);
  return { total, fulfilled, partial, failed: total - fulfilled - partial, examples, pass_rate };
}
