import type { Related } from '../../../contracts/network/syslog-analysis.js';
import type { PatternDecision } from '../../../contracts/network/syslog-save.js';
import { refused } from '../../refusal.js';
import type { KeptRun } from '../run/kept-run.js';
import { relatedPatterns } from '../run/related-patterns.js';
import { reviewBasis } from '../run/review-packets.js';
import { proposes, type SavedDecision } from './document.js';

/** Checks every decision about a rule, and adds to it what it was made on. */
export function completeDecisions(run: KeptRun, decisions: readonly PatternDecision[]): SavedDecision[] {
  const known = new Set(run.analysis.catalog.map(({ id }) => id));
  return decisions.map((decision) => {
    const candidate = run.candidate(decision.candidateId);
    if (!candidate) throw refused('Unknown candidate ID.');
    if (!decision.comparedPatternIds.every((id) => known.has(id))) throw refused('Unknown compared pattern ID.');
    if (proposes(decision.patternDecision)) {
      requireComparison(decision, relatedPatterns(candidate, run.analysis.catalog));
    }
    const { count, source, timeBasis } = candidate;
    return { ...decision, basis: reviewBasis(candidate), count, source, timeBasis };
  });
}

function requireComparison(
  { patternDecision, proposedEventType, proposal, comparedPatternIds }: PatternDecision,
  { patterns }: Related,
): void {
  if (!proposedEventType?.trim() || !proposal?.trim()) {
    throw refused('Pattern proposal needs event type and extraction/validation plan.');
  }
  if (patternDecision === 'extend' && comparedPatternIds.length === 0) {
    throw refused('Extension must reference an existing pattern.');
  }
  if (patterns.length > 0 && !patterns.some(({ id }) => comparedPatternIds.includes(id))) {
    throw refused('Compare the related catalog patterns before proposing a rule.');
  }
}
