import type { CoverageSummary } from '../../../contracts/network/syslog-analysis.js';
import type { SyslogSaveSchema } from '../../../contracts/network/syslog-save.js';
import type { CoverageRequirement, Requirements } from './requirements.js';

/** What somebody decided about an event. */
export interface EvidenceJudgment extends Omit<SyslogSaveSchema['evidence'][number], 'eventId'> {
  readonly eventId: string;
  /** The group with which the event was judged. */
  readonly appliedGroupId?: string;
}

export interface CoverageItem extends CoverageRequirement {
  readonly state: 'addressed' | 'missing' | 'retention-required' | 'pending';
}

export interface CoverageState {
  readonly items: readonly CoverageItem[];
  readonly summary: CoverageSummary;
}

export function coverageState(
  requirements: Requirements,
  judgments: readonly Pick<EvidenceJudgment, 'eventId' | 'retentionDecision'>[],
  decisions: readonly { readonly candidateId: string }[],
): CoverageState {
  const judged = new Map(judgments.map(({ eventId, retentionDecision }) => [eventId, retentionDecision]));
  const decided = new Set(decisions.map(({ candidateId }) => candidateId));
  const stateOf = ({ id, kind, mustRetain }: CoverageRequirement): CoverageItem['state'] => {
    if (kind === 'candidate') return decided.has(id) ? 'addressed' : 'missing';
    const decision = judged.get(id);
    if (decision === undefined) return 'missing';
    if (decision === 'pending') return 'pending';
    return decision === 'discard' && mustRetain ? 'retention-required' : 'addressed';
  };
  const items = Array.from(requirements.values(), (requirement) => ({ ...requirement, state: stateOf(requirement) }));
  const count = (state: CoverageItem['state']) => items.filter((item) => item.state === state).length;
  return {
    items,
    summary: {
      policyVersion: '2',
      required: items.length,
      missing: count('missing'),
      retentionRequired: count('retention-required'),
      pending: judgments.filter(({ retentionDecision }) => retentionDecision === 'pending').length,
    },
  };
}
