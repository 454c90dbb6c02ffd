import { hasRepeats } from '../../../contracts/identifiers.js';
import type { SyslogSaveSchema } from '../../../contracts/network/syslog-save.js';
import { refused } from '../../refusal.js';
import type { EvidenceJudgment } from '../coverage/coverage-state.js';
import type { KeptRun } from '../run/kept-run.js';
import type { SavedDecision } from './document.js';

export interface MergedJudgments {
  readonly judgments: readonly EvidenceJudgment[];
  /** Decisions of this call lack what they were made on. */
  readonly decisions: readonly (SyslogSaveSchema['decisions'][number] | SavedDecision)[];
}

/** What a call says, after what was saved of the run before. A later word replaces an earlier one in its place. */
export function mergeJudgments(run: KeptRun, input: SyslogSaveSchema): MergedJudgments {
  const judgments = [...input.groups.flatMap((group) => ofMembers(run, group)), ...input.evidence].map((judgment) => ({
    ...judgment,
    eventId: run.event(judgment.eventId)?.id ?? judgment.eventId,
  }));
  const decisions = input.decisions.map((decision) => ({
    ...decision,
    candidateId: run.candidate(decision.candidateId)?.id ?? decision.candidateId,
  }));
  if (!input.finalize && judgments.length + decisions.length === 0) {
    throw refused('Provide evidence judgments or pattern decisions.');
  }
  if (hasRepeats(judgments.map(({ eventId }) => eventId)) || hasRepeats(decisions.map((each) => each.candidateId))) {
    throw refused('Duplicate judgment IDs.');
  }
  return {
    judgments: latest([...run.judgments.retentionDecisions, ...judgments], ({ eventId }) => eventId),
    decisions: latest([...run.judgments.candidateDecisions, ...decisions], ({ candidateId }) => candidateId),
  };
}

function ofMembers(run: KeptRun, { groupId, ...judgment }: SyslogSaveSchema['groups'][number]): EvidenceJudgment[] {
  const group = run.groups.find(({ id }) => id === groupId);
  if (!group) throw refused('Unknown/stale group; inspect groups for this run');
  if (group.mustRetain && judgment.retentionDecision === 'discard') {
    throw refused('Group contains mandatory evidence; keep or pending required');
  }
  return group.events.map(({ id }) => ({ ...judgment, eventId: id, appliedGroupId: groupId }));
}

const latest = <Item>(items: readonly Item[], idOf: (item: Item) => string): Item[] => [
  ...new Map(items.map((item) => [idOf(item), item])).values(),
];
